import type { Env } from './answer.ts';

/** Whether the caller is the web app, to which no deep link returns. */
export function isFromSite(request: Request, env: Env): boolean {
  const site = env('SITE_URL');
  return !!site && request.headers.get('origin') === new URL(site).origin;
}

/** Where the pages of another company lead in the end: into the app, or to our site if it opened them. */
export const landingOf = (env: Env, fromSite: boolean, deepLink: string): string =>
  fromSite ? `${env('SITE_URL')}/auth-callback.html` : deepLink;
