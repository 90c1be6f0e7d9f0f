import { abortAfter } from '@/core/net';
import { buildSettings } from '@/core/buildSettings';
import { REGIONS } from '../../../supabase/functions/_shared/regions';

const CALL_MS = 30_000;

export const functionUrl = (backendUrl: string, name: string): string =>
  `${backendUrl.replace(/\/+$/, '')}/functions/v1/${name}`;

/**
 * Calls an edge function for a page that needs no account. Returns the server's refusal (status 400) like an answer.
 * Throws if no answer comes, or the server failed.
 */
export async function callPublicFunction<Answer>(
  backendUrl: string,
  name: string,
  body: object,
  headers?: Record<string, string>,
): Promise<Answer> {
  const { signal, clear } = abortAfter(CALL_MS);
  // A JSON content type would make the browser ask for permission first (CORS).
  const request = { method: 'POST', body: JSON.stringify(body), headers, signal };
  try {
    const response = await fetch(functionUrl(backendUrl, name), request);
    if (!response.ok && response.status !== 400) throw new Error(`${name} answered ${response.status}`);
    return (await response.json()) as Answer;
  } finally {
    clear();
  }
}

export const backendUrls = (): string[] => REGIONS.map((region) => buildSettings[region]().url);

/**
 * Asks all regions, as a client's link doesn't name one. Returns the first result, or null if all regions have answered
 * and none had a result. Otherwise throws, as a region that didn't answer may be the right one.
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
