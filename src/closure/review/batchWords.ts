import { t, tPlural } from '@/i18n/messages';
import { isInvoiced } from '@/jobs/toInvoice';

interface Batch {
  batchComplete: boolean;
  batchChargedCount: number;
  batchInvoicedCount: number;
  unsentJobs: Parameters<typeof isInvoiced>[0][];
}

interface Words {
  title: string;
  heading: string | null;
  lines: string[];
}

/** All is set once the user has sent the invoices that aren't sent automatically. */
const resultOf = ({ batchChargedCount, batchInvoicedCount, unsentJobs }: Batch, lines: string[]) => ({
  heading: unsentJobs.every(isInvoiced) ? t('dayClosure.allSet') : null,
  lines: batchChargedCount + batchInvoicedCount ? lines : [],
});

interface Halves {
  chargeProcessed: boolean;
  invoiceProcessed: boolean;
}

/** What stands above the review's jobs. Charges and invoices go out apart, and the rest stays to be reviewed. */
export function reviewHint(review: Halves & Pick<Batch, 'batchChargedCount' | 'batchInvoicedCount'>): string {
  const { batchChargedCount: charged, batchInvoicedCount: invoiced } = review;
  if (review.chargeProcessed && charged) return tPlural('dayClosure.charging', charged);
  if (review.invoiceProcessed && invoiced) return tPlural('dayClosure.processingInvoices', invoiced);
  return t('dayClosure.reviewHint');
}

export function bulkBatchWords(batch: Batch): Words {
  const { batchComplete, batchChargedCount: charged, batchInvoicedCount: invoiced } = batch;
  if (!batchComplete) {
    return {
      title: t('dayClosure.processingTitle'),
      heading: t('dayClosure.hangTight'),
      lines: [underWay()],
    };
  }
  return {
    title: t('common.done'),
    // The server charges the clients later, so the lines still speak of charging.
    ...resultOf(
      batch,
      charged ? dayBatchWords(batch).lines : [tPlural('dayClosure.invoicesOnWay', invoiced)],
    ),
  };

  function underWay(): string {
    if (charged && invoiced) return t('dayClosure.sendingInvoicesMoment', { count: charged + invoiced });
    return charged
      ? tPlural('dayClosure.chargingClientsMoment', charged)
      : tPlural('dayClosure.sendingInvoiceMoment', invoiced);
  }
}

/** What the day's review says of its batch, which may still be going on. */
export function dayBatchWords(batch: Batch): Words {
  const { batchChargedCount: charged, batchInvoicedCount: invoiced } = batch;
  const line =
    charged && invoiced
      ? t('dayClosure.chargingAndInvoicing', { charged, invoiced })
      : charged
        ? tPlural('dayClosure.charging', charged)
        : tPlural('dayClosure.processingInvoices', invoiced);
  return {
    title: t('dayClosure.processingTitle'),
    ...resultOf(batch, [line, t('dayClosure.resultsLater')]),
  };
}
