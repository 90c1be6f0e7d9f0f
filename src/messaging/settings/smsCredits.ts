import { t } from '@/i18n/messages';
import { LOW_CREDITS, smsReasonText } from '../serverSms';
import type { ServerSmsStatus } from '../serverSmsAnswers';

/** How full the month's meter is, and its colour. A full meter isn't red while there are bought credits. */
export function creditsMeter({
  used,
  limit,
  left,
}: Pick<ServerSmsStatus['usage'], 'used' | 'limit' | 'left'>) {
  const share = Math.min(1, used / Math.max(limit, 1));
  const color = share < 0.8 ? 'success' : share < 1 || left > 0 ? 'warning' : 'danger';
  return { percent: Math.round(share * 100), color } as const;
}

export function creditsWarning({ usage, packs }: Pick<ServerSmsStatus, 'usage' | 'packs'>) {
  if (usage.left >= LOW_CREDITS && !packs.waiting) return null;
  return usage.left <= 0
    ? ({ tone: 'danger', text: t('sms.outPushTitle') } as const)
    : ({ tone: 'warning', text: t('sms.lowCredits') } as const);
}

/** The reasons that may be shown after a refusal. */
const SETUP_REASONS = [
  'network',
  'no_business_name',
  'no_contact_phone',
  'not_configured',
  'not_in_pilot',
  'provider_error',
];

/** Why texts couldn't be turned on, their settings saved, or credits bought. */
export function setupFailure(code: string): string {
  if (code === 'setup_in_progress') return t('sms.setupInProgress');
  if (code === 'daily_cap') return t('sms.setupDailyCap');
  const known = code === 'au_number_missing' ? 'not_configured' : code;
  return t('sms.setupFailed', { reason: smsReasonText(SETUP_REASONS.includes(known) ? known : 'internal') });
}
