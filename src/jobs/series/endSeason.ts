import { getClient } from '@/core/backend/state';
import type { Json } from '@/core/database';
import { confirmDialog, toastError } from '@/core/dialogs';
import { fieldsOf, isRecord } from '@/core/json';
import { money, readNumber } from '@/core/money';
import { dataOf } from '@/core/net';
import type { CachedJob } from '@/core/offline/caches';
import { t, tPlural, type TextKey } from '@/i18n/messages';
import { sendWaitingTaps, writeJobsOnline } from '../writes/writeOnline';

// To end a season, the app sends back the summary that the user has seen. If the season's summary has changed since,
// the server refuses.

const READ_MS = 8000;
const END_MS = 10_000;

export interface SeasonEndSummary {
  totalVisits: number;
  visitsDone: number;
  visitsSkipped: number;
  visitsLeft: number;
  /** The open visits that nobody was billed for. They are removed with the season. */
  visitsRemovable: number;
  billedCents: number;
  /** The value of the finished visits if no bill was sent yet. They can be invoiced once the season has ended. */
  unbilledCents: number;
  /** The server's answer, to be sent back unchanged. */
  snapshot: Json;
}

export type EndSeasonResult = { ok: true } | { ok: false; messageKey: TextKey };

const ofSeason =
  (planId: string) =>
  ({ seasonal_plan_id }: CachedJob): boolean =>
    seasonal_plan_id === planId;

/** Null when it can't be read. */
async function loadSeasonEndSummary(planId: string): Promise<SeasonEndSummary | null> {
  const read = getClient().rpc('seasonal_plan_summary', { p_plan_id: planId });
  const snapshot = await dataOf(read, READ_MS).catch(() => null);
  if (!isRecord(snapshot)) return null;
  return {
    totalVisits: readNumber(snapshot.total_visits),
    visitsDone: readNumber(snapshot.visits_done),
    visitsSkipped: readNumber(snapshot.visits_skipped),
    visitsLeft: readNumber(snapshot.visits_left),
    visitsRemovable: readNumber(snapshot.visits_removable),
    billedCents: readNumber(snapshot.billed_cents),
    unbilledCents: readNumber(snapshot.unbilled_cents),
    snapshot,
  };
}

const seasonEndSummaryText = (summary: SeasonEndSummary, symbol?: string): string =>
  t('seasonals.endSummary', {
    done: summary.visitsDone,
    total: summary.totalVisits,
    skipped: summary.visitsSkipped,
    billed: money(summary.billedCents, symbol),
    left: tPlural('seasonals.visitsLeftPlural', summary.visitsLeft),
    removable: tPlural('seasonals.visitsRemovablePlural', summary.visitsRemovable),
  });

/** What the user has to settle with the client, as no more bills come. */
function toSettle({ billedCents, unbilledCents }: SeasonEndSummary, name: string): string[] {
  if (unbilledCents) return [t('seasonals.endUnbilled', { amount: money(unbilledCents) })];
  // Names no amount: a part may already have been refunded, or taken off a bill.
  return billedCents ? [t('seasonals.endUneven', { name })] : [];
}

/** Shows the summary, and asks whether to end the season. Null unless the user agrees. `onError` gets failures. */
export async function confirmEndSeason(
  planId: string,
  name: string,
  onError: (message: string) => unknown = toastError,
): Promise<SeasonEndSummary | null> {
  // Sends the visits that were completed offline: the summary must count them as done.
  const isUpToDate = await sendWaitingTaps(ofSeason(planId));
  const summary = isUpToDate ? await loadSeasonEndSummary(planId) : null;
  if (!summary) {
    await onError(t('common.connectionRetry'));
    return null;
  }
  if (fieldsOf(summary.snapshot).billing_status === 'processing') {
    await onError(t('client.cancelBillingInProgress'));
    return null;
  }
  const message = [
    seasonEndSummaryText(summary),
    ...toSettle(summary, name),
    t('seasonals.endBody', { name }),
  ];
  const isSure = await confirmDialog({
    title: t('seasonals.endTitle'),
    message: message.join('\n\n'),
    confirmText: t('seasonals.endConfirm'),
    cancelText: t('seasonals.keepIt'),
    destructive: true,
  });
  return isSure ? summary : null;
}

export async function endSeason(planId: string, { snapshot }: SeasonEndSummary): Promise<EndSeasonResult> {
  const args = { p_plan_id: planId, p_summary: snapshot };
  try {
    const answer = await writeJobsOnline(
      ofSeason(planId),
      () => dataOf(getClient().rpc('confirm_cancel_seasonal_plan', args), END_MS),
      (reply) => fieldsOf(reply).success === true,
    );
    const { code, already_cancelled, success } = fieldsOf(answer);
    if (code === 'seasonal_summary_changed') return { ok: false, messageKey: 'seasonals.summaryChanged' };
    if (already_cancelled === true) return { ok: false, messageKey: 'seasonals.alreadyEnded' };
    return success === true ? { ok: true } : { ok: false, messageKey: 'client.cancelBillingInProgress' };
  } catch {
    return { ok: false, messageKey: 'client.cancelPlanFailed' };
  }
}
