import { storage } from '@/platform/storage';
import { getLanguage } from '@/i18n/messages';
import type { OpenAnswer, SignInRequest, SitePageName } from '../../../supabase/functions/site-sign-in/wire';
import { backendUrls, callOpenFunction, findInRegions } from './siteData';

// Clients and accountants have no account: a link that is mailed to their address opens a session, the same in all regions.

const KEY = 'tavrel_site_session';

export const readSiteSession = (): Promise<string | null> => storage.get(KEY);

export const sessionHeaders = (session: string) => ({ 'x-site-session': session });

const signIn = <Answer = { success: boolean }>(url: string, request: SignInRequest, session?: string) =>
  callOpenFunction<Answer>(url, 'site-sign-in', request, session ? sessionHeaders(session) : undefined);

/** Each region mails a link if it knows the address. Answers whether the request was taken. */
export async function askForLink(email: string, page: SitePageName): Promise<boolean> {
  const request = { action: 'ask', email, page, language: getLanguage() } as const;
  const answers = await Promise.all(backendUrls().map((url) => signIn(url, request)));
  return answers.every(({ success }) => success);
}

/** Null for a link that is old or has served. */
export async function openLink(key: string): Promise<string | null> {
  const opened = await findInRegions(async (url) => {
    const answer = await signIn<OpenAnswer>(url, { action: 'open', key });
    return answer.success ? { ...answer, url } : null;
  });
  if (!opened) return null;
  const { session, pass, url } = opened;
  await storage.set(KEY, session);
  // A region that is down at this moment stays out until the next sign-in.
  const others = pass ? backendUrls().filter((other) => other !== url) : [];
  await Promise.allSettled(others.map((other) => signIn(other, { action: 'join', pass: pass! })));
  return session;
}

/** Also for when a region can't be reached: this device forgets the session. */
export async function endSiteSession(session: string): Promise<void> {
  await storage.remove(KEY);
  await Promise.allSettled(backendUrls().map((url) => signIn(url, { action: 'end' }, session)));
}

/** What each region that knows the session answers; null when none does any more. */
export async function askAllRegions<Answer extends { success: true }>(
  ask: (backendUrl: string) => Promise<Answer | { success: false; code: string }>,
): Promise<(Answer & { backendUrl: string })[] | null> {
  const answers = await Promise.all(
    backendUrls().map(async (backendUrl) => ({ ...(await ask(backendUrl)), backendUrl })),
  );
  const refusal = answers.find((answer) => !answer.success && answer.code !== 'not_signed_in');
  if (refusal) throw new Error('A region refused to answer');
  const found = answers.filter((answer) => answer.success);
  return found.length ? (found as (Answer & { backendUrl: string })[]) : null;
}
