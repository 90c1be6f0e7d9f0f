import { getRegionalUrl } from './state';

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
