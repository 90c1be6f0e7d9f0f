import type { Env } from '../answer.ts';
import type { AutopayOutcome } from './wire.ts';

// The processor's pages expire within a day and are fixed to one amount. So clients get links to our function
// `card-link`, which opens a page when they are followed.

export const cardLinkUrl = (env: Env, path: string): string =>
  `${env('SUPABASE_URL')}/functions/v1/card-link/${path}`;

export const payUrlOf = (env: Env, shareToken: string): string =>
  cardLinkUrl(env, `pay?t=${encodeURIComponent(shareToken)}`);

export const viewUrlOf = (env: Env, shareToken: string): string =>
  `${env('SITE_URL')}/invoice?t=${encodeURIComponent(shareToken)}`;

/** This page is on our site, as the hosted service doesn't let functions serve HTML. */
export const autopayPageUrl = (env: Env, outcome: AutopayOutcome, hasPortal: boolean): string =>
  `${env('SITE_URL')}/autopay?outcome=${outcome}${hasPortal ? '&portal=1' : ''}`;

/** The PDF that a mail attaches. It shows a draft as sent. */
export const mailedPdfUrlOf = (env: Env, shareToken: string): string =>
  `${env('SUPABASE_URL')}/functions/v1/pdf-invoice?t=${encodeURIComponent(shareToken)}&mailed=1`;
