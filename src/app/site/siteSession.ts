import { storage } from '@/platform/storage';
import { getLanguage } from '@/i18n/messages';
import type { OpenAnswer, SignInRequest, SitePageName } from '../../../supabase/functions/site-sign-in/wire';
import { backendUrls, callPublicFunction, findInRegions } from './siteData';

// Clients and accountants have no account. A link that is mailed to them opens a session, the same in all regions.

const KEY = 'tavrel_site_session';

export const readSiteSession = (): Promise<string | null> => storage.get(KEY);

export const sessionHeaders = (session: string) => ({ 'x-site-session': session });

const signIn = <Answer = { success: boolean }>(url: string, request: SignInRequest, session?: string) =>
  callPublicFunction<Answer>(url, 'site-sign-in', request, session ? sessionHeaders(session) : undefined);

const PATIENCE_MS = 6000;
/**
 * For `askAllRegions`: how long the other regions get after the first answer. This is more than usual, as a slow region
 * may have the data that the user wants to see.
 */
const READ_PATIENCE_MS = 12_000;

/**
 * Like `Promise.allSettled`, but after the first answer the others get only `patienceMs`: one region must not hold up
 * all.
 */
function settled<Answer>(
  requests: Promise<Answer>[],
  patienceMs = PATIENCE_MS,
): Promise<PromiseSettledResult<Answer>[]> {
  const late = Promise.any(requests).then(
    () =>
      new Promise<never>((_, reject) => setTimeout(reject, patienceMs, new Error('The region is too slow'))),
  );
  late.catch(() => {});
  return Promise.allSettled(requests.map((request) => Promise.race([request, late])));
}

/** "partly": a region that didn't answer may be the one that knows the address. */
export type AskOutcome = 'asked' | 'partly' | 'wrong_address' | 'too_many';

/** Each region mails a link if it knows the address. */
export async function requestSignInLink(email: string, page: SitePageName): Promise<AskOutcome> {
  const request = { action: 'ask', email, page, language: getLanguage() } as const;
  const asked = await settled(
    backendUrls().map((url) => signIn<{ success: boolean; code?: string }>(url, request)),
  );
  const answers = asked.flatMap((answer) => (answer.status === 'fulfilled' ? [answer.value] : []));
  if (!answers.length) throw new Error('No region answered');
  const refusal = answers.find(({ success }) => !success);
  if (refusal) return refusal.code === 'rate_limit' ? 'too_many' : 'wrong_address';
  return answers.length < asked.length ? 'partly' : 'asked';
}

/** Null for a link that is too old or was used already. */
export async function redeemSignInLink(key: string): Promise<string | null> {
  const opened = await findInRegions(async (url) => {
    const answer = await signIn<OpenAnswer>(url, { action: 'open', key });
    return answer.success ? { ...answer, url } : null;
  });
  if (!opened) return null;
  const { session, pass, url } = opened;
  // If the browser can't store it, the session lasts until the page is left.
  await storage.set(KEY, session).catch(() => {});
  // A region that is down now doesn't know the session until the next sign-in.
  const others = pass ? backendUrls().filter((other) => other !== url) : [];
  await settled(others.map((other) => signIn(other, { action: 'join', pass: pass! })));
  return session;
}

/** Ends the session. This device forgets it even if a region can't be reached. */
export async function endSiteSession(session: string): Promise<void> {
  // Another tab may have signed in anew.
  const stored = await readSiteSession().catch(() => null);
  if (stored === session) await storage.remove(KEY).catch(() => {});
  await Promise.allSettled(backendUrls().map((url) => signIn(url, { action: 'end' }, session)));
}

interface FromRegions<Answer> {
  answers: (Answer & { backendUrl: string })[];
  /** The data of a region is missing, so an empty result may be wrong. */
  isPartial: boolean;
  /** All regions have answered, but some don't know the session: their data loads only after a new sign-in. */
  isUnjoined: boolean;
}

/** Returns the regions' answers, or null when no region knows the session any more. Throws if that isn't certain. */
export async function askAllRegions<Answer extends { success: true }>(
  ask: (backendUrl: string) => Promise<Answer | { success: false; code: string }>,
): Promise<FromRegions<Answer> | null> {
  const asked = await settled(
    backendUrls().map(async (backendUrl) => ({ ...(await ask(backendUrl)), backendUrl })),
    READ_PATIENCE_MS,
  );
  const answers = asked.flatMap((answer) =>
    answer.status === 'fulfilled' && answer.value.success ? [answer.value] : [],
  );
  const haveAllAnswered = asked.every(
    (answer) =>
      answer.status === 'fulfilled' && (answer.value.success || answer.value.code === 'not_signed_in'),
  );
  const isPartial = answers.length < asked.length;
  if (answers.length) return { answers, isPartial, isUnjoined: isPartial && haveAllAnswered };
  if (!haveAllAnswered) throw new Error('No region could answer');
  return null;
}
