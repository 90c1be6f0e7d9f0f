import { isOfflineFailure, withTimeout } from '@/core/net';
import { getClient, getRegionalUrl } from './state';

const SESSION_MS = 8000;

/** The signed-in member's token, for `callFunctionDirectly`. Throws `signedOut` if nobody is signed in. */
export async function readAccessToken(signedOut = new Error('Not signed in')): Promise<string> {
  const { data, error } = await withTimeout(getClient().auth.getSession(), SESSION_MS);
  if (data.session) return data.session.access_token;
  // Without a network an old session can't be renewed, but it hasn't ended.
  throw isOfflineFailure(error) ? error : signedOut;
}

/**
 * Calls an edge function without the backend's client, which would give up on long work too early. It has no time
 * limit of its own.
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
