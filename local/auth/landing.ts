import type { RegionSetup } from '../region.ts';
import { issueCode, type Flow, type SignIn } from './flow.ts';
import { startSession } from './sessions.ts';

/**
 * The page that a link leads to. Only our own pages and those on this machine are allowed, or a mailed link could hand
 * the session to a stranger.
 */
export function landingPage({ settings }: RegionSetup, wanted = ''): URL {
  const site = new URL(settings.SITE_URL!);
  if (!URL.canParse(wanted)) return site;
  const url = new URL(wanted);
  const isWeb = url.protocol === 'http:' || url.protocol === 'https:';
  const isHere = isWeb && /^(127\.0\.0\.1|(.+\.)?localhost)$/.test(url.hostname);
  return isHere || url.protocol === 'tavrel:' || url.origin === site.origin ? url : site;
}

/** Adds a session to the page's fragment, or a code to its query if the app asked for one. */
export async function landSignedIn(
  setup: RegionSetup,
  page: URL,
  { flow, ...signIn }: SignIn & { flow?: Flow },
): Promise<URL> {
  if (flow) {
    page.searchParams.set('code', await issueCode(setup, signIn, flow));
    return page;
  }
  const { userId, method } = signIn;
  const session = await startSession(setup, userId, method);
  page.hash = new URLSearchParams({
    access_token: session.access_token,
    expires_at: String(session.expires_at),
    expires_in: String(session.expires_in),
    refresh_token: session.refresh_token,
    token_type: session.token_type,
    type: method,
  }).toString();
  return page;
}
