import { useMemo, useReducer, useState } from 'react';
import { Temporal } from 'temporal-polyfill';
import { resolveBusinessTz } from '@/core/businessDay';
import { isMatched } from '../live/feedModel';
import { buildSampleSnapshot, timestampOf, summarise, walkthroughReducer } from './usModel';
import { buildFeaturedNextPayment, SAMPLE_PAYMENT_IDS } from './usSample';

/** The walkthrough's bank feed, for as long as its screen is open. */
export function useBankFeedWalkthrough() {
  const [{ now, start }] = useState(() => {
    const opened = Temporal.Now.zonedDateTimeISO(resolveBusinessTz());
    return { now: opened, start: buildSampleSnapshot(opened) };
  });
  const [snapshot, dispatch] = useReducer(walkthroughReducer, start);
  const counts = useMemo(() => summarise(snapshot), [snapshot]);
  const at = () => timestampOf(Temporal.Now.zonedDateTimeISO(now.timeZoneId));
  const find = (wanted: string) => snapshot.payments.find(({ id }) => id === wanted);
  const featured = find(SAMPLE_PAYMENT_IDS.featured);

  return {
    snapshot,
    counts,
    now,
    nextPaymentShown: find(SAMPLE_PAYMENT_IDS.featuredNext) !== undefined,
    featuredSettled: featured !== undefined && isMatched(featured),
    confirm: (paymentId: string, invoiceId: string, remember: boolean) =>
      dispatch({ type: 'confirm', paymentId, invoiceId, remember, at: at() }),
    reject: (paymentId: string) => dispatch({ type: 'reject', paymentId }),
    dismiss: (paymentId: string) => dispatch({ type: 'dismiss', paymentId }),
    restore: (paymentId: string) => dispatch({ type: 'restore', paymentId }),
    undo: (allocationId: string) => dispatch({ type: 'undo', allocationId }),
    reset: () => dispatch({ type: 'reset', snapshot: start }),
    showNextPayment: () => dispatch({ type: 'addPayment', ...buildFeaturedNextPayment(now), at: at() }),
  };
}
