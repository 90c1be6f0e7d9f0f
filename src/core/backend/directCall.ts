import { withTimeout } from '@/core/net';
import { getClient, getRegionalUrl } from './state';

const SESSION_MS = 8000;

/** Of the signed-in member, for `callFunctionDirectly`. */
export async function readAccessToken(): Promise<string> {
  const { data, error } = await withTimeout(getClient().auth.getSession(), SESSION_MS);
  if (error) throw error;
  if (!data.session) throw new Error('Not signed in');
  return data.session.access_token;
}

/**
 * Calls an edge function past the backend's client, which would give up on long work early and send it again. The
 * caller sets the time limit.
 */
export const callFunctionDirectly = (
  name: string,
  accessToken: string,
  body: object,
  signal?: AbortSignal,
): Promise<Response> =>
  fetch(`${getRegionalUrl()}/functions/v1/${name}`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${accessToken}` },
    body: JSON.stringify(body),
    signal,
  });
