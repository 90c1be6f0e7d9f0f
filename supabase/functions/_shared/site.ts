import type { Env } from './answer.ts';

/** Whether the caller is the web app. Deep links open only the phone app. */
export function isFromSite(request: Request, env: Env): boolean {
  const site = env('SITE_URL');
  return !!site && request.headers.get('origin') === new URL(site).origin;
}

/** Where another company's pages return to: the app, or our site if it opened them. */
export const landingOf = (env: Env, fromSite: boolean, deepLink: string): string =>
  fromSite ? `${env('SITE_URL')}/auth-callback.html` : deepLink;
