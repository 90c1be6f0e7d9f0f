import type { RegionSetup } from '../region.ts';

/** Mostly what a hosted project sets on its dashboard. Read at each use, so that a test can change it. */
const DEFAULTS = {
  // The hosted service uses 10. A lower cost loads the demo's accounts faster, and is safe enough on this machine.
  AUTH_PASSWORD_COST: 6,
  AUTH_ACCESS_TOKEN_SECONDS: 3600,
  /** Until a mailed link or code expires. */
  AUTH_MAILED_TOKEN_SECONDS: 3600,
  /** Between two mails to one address. */
  AUTH_MAIL_INTERVAL_SECONDS: 60,
  AUTH_MAILS_PER_HOUR: 10_000,
  /** For each kind of request, such as sign-ups. */
  AUTH_REQUESTS_PER_MINUTE: 10_000,
};

export function authSetting({ settings }: RegionSetup, name: keyof typeof DEFAULTS): number {
  return Number(settings[name] ?? DEFAULTS[name]);
}

/** Must a new address be confirmed by mail before its user can sign in? */
export const confirmsEmail = ({ settings }: RegionSetup) => settings.AUTH_CONFIRM_EMAIL !== 'false';
