import type { Env } from '../answer.ts';

// Don't change these addresses: they are in mails that people keep for years.

/** The page on which readers unsubscribe. It is on our site, as the hosted service lets no function serve HTML. */
export const unsubscribePageOf = (env: Env, id: string): string => `${env('SITE_URL')}/unsubscribe?t=${id}`;

/**
 * The function's own address, for mail programs: they send a POST request, and wouldn't follow a redirect from our site
 * to the function. Browsers that open this address are redirected to the page.
 */
export const unsubscribeUrlOf = (env: Env, id: string): string =>
  `${env('SUPABASE_URL')}/functions/v1/unsubscribe?t=${id}`;
