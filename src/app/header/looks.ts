import type { AlertKey, AttentionAlert } from '../attention/alertStore';
import type { IconName } from '../ui/Icon';
import type { Tone } from '../ui/tones';

interface Look {
  icon: IconName;
  tone: Tone;
  /** The alert colours its row in the list, but not the bell. */
  isQuiet?: boolean;
}

export const LOOKS: Record<AlertKey, Look> = {
  not_done: { icon: 'time-outline', tone: 'warning' },
  not_invoiced: { icon: 'send-outline', tone: 'primary' },
  owed: { icon: 'cash-outline', tone: 'warning' },
  declined: { icon: 'alert-circle-outline', tone: 'danger' },
  quotes: { icon: 'document-text-outline', tone: 'primary' },
  seasonal: { icon: 'partly-sunny-outline', tone: 'warning' },
  bank: { icon: 'card-outline', tone: 'warning' },
  bank_broken: { icon: 'alert-circle-outline', tone: 'danger' },
  bank_unavailable: { icon: 'cloud-offline-outline', tone: 'warning' },
  payments_setup: { icon: 'card-outline', tone: 'warning' },
  payout: { icon: 'cash-outline', tone: 'danger' },
  email_undelivered: { icon: 'mail-unread-outline', tone: 'danger' },
  notice_undelivered: { icon: 'mail-unread-outline', tone: 'danger' },
  email_status_unavailable: { icon: 'cloud-offline-outline', tone: 'warning' },
  offline_notes: { icon: 'leaf-outline', tone: 'primary' },
  hours_requests: { icon: 'time-outline', tone: 'warning' },
  sms_replies: { icon: 'chatbubbles-outline', tone: 'warning', isQuiet: true },
  sms_failed: { icon: 'alert-circle-outline', tone: 'danger', isQuiet: true },
  visit_gone: { icon: 'calendar-outline', tone: 'warning' },
  stray_payment: { icon: 'cash-outline', tone: 'warning' },
};

/** The tone of the most serious alert that isn't quiet. */
export function bellTone(alerts: readonly AttentionAlert[]): Tone {
  const tones = alerts.map(({ key }) => LOOKS[key]).filter(({ isQuiet }) => !isQuiet);
  return (
    (['danger', 'warning'] as const).find((tone) => tones.some((look) => look.tone === tone)) ?? 'primary'
  );
}
