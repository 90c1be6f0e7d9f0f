import { t, type TextKey } from '@/i18n/messages';
import type { Contract, ContractEvent } from '../contractRow';
import { contractDateTime } from '../labels';

export const signedText = ({ signed_at, signed_name }: Contract): string =>
  t('contracts.signedLine', { date: contractDateTime(signed_at), name: signed_name ?? '' });

const EVENT_KEYS = new Map<string, TextKey>([
  ['frozen', 'contracts.eventFrozen'],
  ['send_requested', 'contracts.eventSendRequested'],
  ['handoff', 'contracts.eventHandoff'],
  ['viewed', 'contracts.eventViewed'],
  ['signed', 'contracts.eventSigned'],
  ['withdrawn', 'contracts.eventWithdrawn'],
  ['ended', 'contracts.eventEnded'],
  ['client_cancelled', 'contracts.eventClientCancelled'],
  ['linked_plan', 'contracts.eventLinked'],
  ['notification_sent', 'contracts.eventNotificationSent'],
  ['notification_failed', 'contracts.eventNotificationFailed'],
  ['notification_skipped', 'contracts.eventNotificationSkipped'],
]);

/** "Mar 5, 2026, 2:30 PM — Text / share opened · share · closed without sharing" */
export function eventText({ kind, channel, detail, created_at }: ContractEvent): string {
  const label = `${contractDateTime(created_at)} — ${t(EVENT_KEYS.get(kind) ?? 'contracts.eventOther')}`;
  const wasDismissed = kind === 'handoff' && detail.outcome === 'dismissed';
  return [label, channel, wasDismissed && t('contracts.eventDismissed')].filter(Boolean).join(' · ');
}
