/*
 * Asks about skipped visits, deletes them and reports what stayed, in three calls that the caller
 * makes in this order. Each visit is read again just before its delete, since it may have been
 * restored while the question was open. It then gets one outcome, and the keys of `REASONS` are
 * the outcomes that keep a visit.
 */
import { alertDialog, confirmDialog } from '@/core/dialogs';
import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { t } from '@/i18n/messages';
import { deleteJobSoft } from '@/jobs/series/deleteJob';
import { anchorsActivePlan, billingSeasonForJob } from '@/jobs/series/billingSeason';
import { readStillSkippedVisit } from '../skippedWindow';

/** Why a visit may be kept, in the order in which the user is told. */
const REASONS = {
  changed: 'home.deleteSkippedChanged',
  protected: 'home.deleteSkippedProtected',
  paid: 'home.deleteSkippedPaid',
  error: 'home.deleteSkippedError',
} as const;

type Outcome = 'deleted' | 'invoice_still_live' | keyof typeof REASONS;

interface SkippedDeleteResult {
  deleted: string[];
  kept: string[];
  outcomes: Outcome[];
}

/** Asks the user, counting the visits' invoices. Fails when it can't read them. */
export async function confirmSkippedDelete(businessId: string, ids: string[]): Promise<boolean> {
  const read = getClient().from('jobs').select('id, status, archived, invoice_id').eq('user_id', businessId);
  const rows = await dataOf(read.in('id', ids), 8000);
  // An empty answer counts as a failure, so nobody is asked about visits that weren't found.
  if (!rows.length) throw new Error('None of the visits was found');
  const stillSkipped = rows.filter(({ status, archived }) => status === 'skipped' && !archived);
  // Visits can share an invoice, and the set counts it once: invoices A, A and none give 1.
  const invoices = new Set(stillSkipped.flatMap(({ invoice_id }) => invoice_id ?? []));
  const question = t('home.deleteSkippedConfirm', { count: ids.length });
  return confirmDialog({
    title: t('home.deleteSkippedTitle'),
    message: invoices.size
      ? `${question}\n\n${t('home.deleteSkippedInvoices', { count: invoices.size })}`
      : question,
    confirmText: t('common.delete'),
    destructive: true,
  });
}

/** One after another; a visit that fails doesn't stop the rest. */
export async function deleteSkipped(businessId: string, ids: string[]): Promise<SkippedDeleteResult> {
  const result: SkippedDeleteResult = { deleted: [], kept: [], outcomes: [] };
  for (const id of ids) {
    const outcome = await deleteIfStillSkipped(businessId, id).catch((): Outcome => 'error');
    result.outcomes.push(outcome);
    // "invoice_still_live" is no key of `REASONS`, so it lands in `deleted`: the visit is gone,
    // though its invoice is not.
    (outcome in REASONS ? result.kept : result.deleted).push(id);
  }
  return result;
}

async function deleteIfStillSkipped(businessId: string, jobId: string): Promise<Outcome> {
  const visit = await readStillSkippedVisit(businessId, jobId);
  if (!visit) return 'changed';
  // The plan is looked up only if no billing season was found for the visit.
  if ((await billingSeasonForJob(visit)) || (await anchorsActivePlan(jobId))) return 'protected';
  const seen = { status: 'skipped' } as const;
  const { archived, blockedByPayment, isInvoiceKept } = await deleteJobSoft({ jobId, seen });
  // Not archived and not blocked by a payment is taken to mean that the visit is no longer as
  // `seen` says.
  if (!archived) return blockedByPayment ? 'paid' : 'changed';
  return isInvoiceKept ? 'invoice_still_live' : 'deleted';
}

/** Says nothing when all went well. */
export async function reportKeptSkippedVisits({ kept, outcomes }: SkippedDeleteResult): Promise<void> {
  const countOf = (wanted: string) => outcomes.filter((outcome) => outcome === wanted).length;
  if (countOf('invoice_still_live')) {
    await alertDialog({ title: t('home.invoiceStillLiveTitle'), message: t('jobCard.invoiceKept') });
  }
  if (!kept.length) return;
  // Reasons that kept no visit are dropped. One visit each for changed, protected and paid gives
  // the line with the total of 3, then three lines in the order of `REASONS`.
  const reasons = Object.entries(REASONS)
    .filter(([reason]) => countOf(reason))
    .map(([reason, key]) => t(key, { count: countOf(reason) }));
  await alertDialog({
    title: t('home.deleteSkippedFailedTitle'),
    message: [t('home.deleteSkippedFailed', { count: kept.length }), ...reasons].join('\n'),
  });
}
