import { abortAfter } from '@/core/net';
import { settings } from '@/core/settings';

const CALL_MS = 30_000;

export const functionUrl = (backendUrl: string, name: string): string =>
  `${backendUrl.replace(/\/+$/, '')}/functions/v1/${name}`;

/**
 * Calls an edge function that needs no session, without the app's client. Returns refusals too. Throws when no answer
 * comes, or the server failed.
 */
export async function callOpenFunction<Answer>(
  backendUrl: string,
  name: string,
  body: object,
  headers?: Record<string, string>,
): Promise<Answer> {
  const { signal, clear } = abortAfter(CALL_MS);
  // Without a content type, which spares the browser a request for permission.
  const request = { method: 'POST', body: JSON.stringify(body), headers, signal };
  try {
    const response = await fetch(functionUrl(backendUrl, name), request);
    if (!response.ok && response.status !== 400) throw new Error(`${name} answered ${response.status}`);
    return (await response.json()) as Answer;
  } finally {
    clear();
  }
}

export const backendUrls = (): string[] => [settings.AU().url, settings.US().url, settings.UK().url];

/**
 * Asks all regions, as a client's link names none, and returns the first find. Null only if every region has answered
 * that it has none. Throws if one didn't answer, as it may be the right one.
 */
export async function findInRegions<Found>(
  ask: (backendUrl: string) => Promise<Found | null>,
): Promise<Found | null> {
  const answers = backendUrls().map(ask);
  const finds = answers.map(
    async (answer) => (await answer) ?? Promise.reject(new Error('Not in this region')),
  );
  return Promise.any(finds).catch(() => Promise.all(answers).then(() => null));
}
