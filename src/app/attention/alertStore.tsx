import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from 'react';
import { onAuthCachesCleared } from '@/core/identity';
import type { RouteName, Routes } from '../navigation/routes';

export type AlertKey =
  | 'not_done'
  | 'not_invoiced'
  | 'owed'
  | 'declined'
  | 'quotes'
  | 'seasonal'
  | 'bank'
  | 'bank_broken'
  | 'bank_unavailable'
  | 'payments_setup'
  | 'payout'
  | 'email_undelivered'
  | 'notice_undelivered'
  | 'email_status_unavailable'
  | 'offline_notes'
  | 'hours_requests'
  | 'sms_replies'
  | 'sms_failed'
  | 'visit_gone'
  | 'stray_payment';

/** An entry in the bell's list of what needs the member. */
export interface AttentionAlert {
  key: AlertKey;
  /** In the current language. */
  title: string;
  /** Missing if the alert has no number. */
  count?: number;
  /** The screen on which the member deals with it. */
  target: { [Route in RouteName]: { screen: Route; params?: Routes[Route] } }[RouteName];
  dismissable: boolean;
  /** Distinguishes alerts with the same key. */
  id?: string;
  /** Visits whose clients missed their notice. */
  visitIds?: string[];
}

interface Held {
  alerts: readonly AttentionAlert[];
  /** What the list said when the member last looked at it. */
  seen: string;
  /** Shown once, on the home screen. */
  flashText: string | null;
  wasFlashed: boolean;
}

const NOTHING: Held = { alerts: [], seen: '[]', flashText: null, wasFlashed: false };

const wordsOf = (alerts: readonly AttentionAlert[]) =>
  JSON.stringify(alerts.map(({ key, title }) => [key, title]));

const contentOf = (alerts: readonly AttentionAlert[]) =>
  JSON.stringify(
    alerts.map(({ key, title, count, target: { screen, params = {} }, dismissable, visitIds }) => {
      const sorted = Object.entries(params).sort(([a], [b]) => (a < b ? -1 : 1));
      return [key, title, count, screen, sorted, dismissable, visitIds];
    }),
  );

function receive(held: Held, alerts: readonly AttentionAlert[]): Held {
  // Most loads bring the same list. Returning the old state then saves a render.
  if (contentOf(alerts) === contentOf(held.alerts)) return held;
  // Who leaves the home screen before the text has gone finds it there later: it must not tell what is dealt with.
  if (held.wasFlashed) return { ...held, alerts, flashText: held.flashText && flashTextOf(alerts) };
  const flashText = flashTextOf(alerts);
  return flashText ? { ...held, alerts, flashText, wasFlashed: true } : { ...held, alerts };
}

export const flashTextOf = (alerts: readonly AttentionAlert[]): string =>
  alerts.flatMap(({ key, title }) => (key === 'payments_setup' ? [] : title)).join('  ·  ');

const NO_STORE = {
  ...operationsOn(() => {}),
  alerts: NOTHING.alerts,
  unseen: false,
  flashText: NOTHING.flashText,
};

function operationsOn(change: (next: (held: Held) => Held) => void) {
  return {
    setAlerts: (alerts: readonly AttentionAlert[]) => change((held) => receive(held, alerts)),
    markSeen: () => change((held) => ({ ...held, seen: wordsOf(held.alerts) })),
    dismissFlash: () => change((held) => ({ ...held, flashText: null })),
  };
}

const AlertsContext = createContext(NO_STORE);

/** Stays mounted when another member signs in: their alerts replace the old ones. */
export function AlertsProvider({ children }: { children: ReactNode }) {
  const [held, change] = useState(NOTHING);
  const [operations] = useState(() => operationsOn(change));
  const { alerts, seen, flashText } = held;

  // The next member may not be allowed to read this text.
  useEffect(() => onAuthCachesCleared(operations.dismissFlash), [operations]);

  const store = useMemo(() => {
    const unseen = alerts.length > 0 && wordsOf(alerts) !== seen;
    return { ...operations, alerts, unseen, flashText };
  }, [operations, alerts, seen, flashText]);
  return <AlertsContext value={store}>{children}</AlertsContext>;
}

export const useAlerts = () => useContext(AlertsContext);

const FINANCES: readonly AlertKey[] = [
  'owed',
  'declined',
  'seasonal',
  'bank',
  'bank_broken',
  'bank_unavailable',
];

export const visibleAlertsForFinances = (alerts: readonly AttentionAlert[], seesFinances: boolean) =>
  seesFinances ? alerts : alerts.filter(({ key }) => !FINANCES.includes(key));

/** The number on the bell. A declined invoice is in "owed" too, but counts once. */
export function alertItemCount(alerts: readonly AttentionAlert[]): number {
  const countOf = (key: AlertKey) => alerts.find((alert) => alert.key === key)?.count ?? 0;
  const sum = alerts.reduce((total, { count = 1 }) => total + count, 0);
  return sum - Math.min(countOf('owed'), countOf('declined'));
}
