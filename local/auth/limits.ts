import type { RegionSetup } from '../region.ts';
import { AuthError } from './errors.ts';
import type { MailType } from './mails.ts';
import { authSetting } from './settings.ts';

export interface Limits {
  /** Counts a request of this kind, or throws if there were too many. */
  request(kind: string): void;
  /** Counts a mail, or throws if there were too many. A link to confirm the address doesn't hold up other kinds. */
  mail(to: string, type: MailType): void;
}

export function createLimits(setup: RegionSetup): Limits {
  const windows = new Map<string, { end: number; uses: number }>();

  /** Seconds to wait, 0 when the use is within the limit. */
  function countUse(key: string, most: number, seconds: number): number {
    const now = Date.now();
    let window = windows.get(key);
    if (!window || window.end <= now) {
      window = { end: now + seconds * 1000, uses: 0 };
      windows.set(key, window);
    }
    window.uses += 1;
    return window.uses > most ? Math.ceil((window.end - now) / 1000) : 0;
  }

  return {
    request(kind) {
      if (countUse(`request ${kind}`, authSetting(setup, 'AUTH_REQUESTS_PER_MINUTE'), 60)) {
        throw new AuthError(429, 'over_request_rate_limit', 'Request rate limit reached');
      }
    },
    mail(to, type) {
      const kind = type === 'magiclink' ? 'recovery' : type;
      const wait = countUse(`${kind} ${to}`, 1, authSetting(setup, 'AUTH_MAIL_INTERVAL_SECONDS'));
      if (wait) {
        const message = `For security purposes, you can only request this after ${wait} seconds.`;
        throw new AuthError(429, 'over_email_send_rate_limit', message);
      }
      if (countUse('mails', authSetting(setup, 'AUTH_MAILS_PER_HOUR'), 3600)) {
        throw new AuthError(429, 'over_email_send_rate_limit', 'email rate limit exceeded');
      }
    },
  };
}
