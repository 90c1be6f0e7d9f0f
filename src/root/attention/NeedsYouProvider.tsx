import { type ReactNode, useEffect, useLayoutEffect, useMemo, useState } from 'react';
import { useAlerts } from '@/app/attention/alertStore';
import { totalOf, visibleCounts } from '@/app/attention/counts';
import { type NeedsYou, NeedsYouContext } from '@/app/attention/needsYou';
import { usePaymentAttention } from '@/bankfeed/usePaymentAttention';
import { useOfficePermissions } from '@/core/permissions';
import { useAppUpdates } from '@/app/help/appUpdates';
import { useLanguage } from '@/i18n/language';
import { alertsFor } from './alerts';
import { createCounting, currentRights } from './counting';
import { NOTHING_FOUND } from './needsYouData';

interface Props {
  /** False until the member has a business in which something could wait. */
  isSignedInAndSetUp?: boolean;
  children: ReactNode;
}

/** Counts what waits for the signed-in member, and lists it for the bell. */
export function NeedsYouProvider({ isSignedInAndSetUp = true, children }: Props) {
  useLanguage();
  useOfficePermissions();
  const rights = currentRights();
  const { isCrew, isOwner, seesFinances, hasBankFeed } = rights;
  const { setAlerts } = useAlerts();
  const { unreadCount: updates } = useAppUpdates();
  const payments = usePaymentAttention();
  const [found, setFound] = useState(NOTHING_FOUND);
  const [counting] = useState(() => createCounting(setFound));
  const { refresh, refreshIfStale } = counting;

  useEffect(() =>
    counting.alongside(() => {
      if (seesFinances && isOwner && hasBankFeed) void payments.refresh();
    }),
  );
  useEffect(() => {
    if (isSignedInAndSetUp) return counting.start();
  }, [counting, isSignedInAndSetUp]);
  // Counts at first, and again when the right to see the finances changes.
  useEffect(() => {
    if (isSignedInAndSetUp) void refresh();
  }, [refresh, isSignedInAndSetUp, seesFinances]);

  const all = {
    ...found,
    bank: payments.count ?? 0,
    bankBroken: Number(payments.broken),
    bankUnknown: Number(payments.stale),
    updates,
  };
  const counts = useSteady(visibleCounts(all, rights));
  const alerts = useSteady(found === NOTHING_FOUND ? [] : alertsFor(counts, { ...found, isCrew }));
  // Each counting makes `found` a new object, so that this effect brings back an alert whose dismissal couldn't be
  // saved. A layout effect, as the list would otherwise be empty for a moment.
  useLayoutEffect(() => setAlerts(alerts), [setAlerts, alerts, found]);

  const isBankCounted =
    !(isOwner && seesFinances && hasBankFeed) || payments.count !== null || payments.stale;
  const isCounting = isSignedInAndSetUp && (found === NOTHING_FOUND || !isBankCounted);
  const hasFailed = isSignedInAndSetUp && !found.isComplete;
  const progress = isCounting ? 'counting' : hasFailed ? 'failed' : 'counted';
  const hasBankNews = payments.isLinked && !payments.stale;
  const needsYou = useMemo(
    (): NeedsYou => ({ counts, total: totalOf(counts), progress, hasBankNews, refresh, refreshIfStale }),
    [counts, progress, hasBankNews, refresh, refreshIfStale],
  );
  return <NeedsYouContext value={needsYou}>{children}</NeedsYouContext>;
}

/** Returns the same object for as long as its content is the same, which saves renders. */
function useSteady<Value>(value: Value): Value {
  const [steady, setSteady] = useState(value);
  if (JSON.stringify(steady) === JSON.stringify(value)) return steady;
  setSteady(value);
  return value;
}
