import { t, tPlural } from '@/i18n/messages';

interface Run {
  batchComplete: boolean;
  batchChargedCount: number;
  batchInvoicedCount: number;
}

/** What the bulk review says of its run. */
export function bulkRunWords(run: Run): { title: string; heading: string; lines: string[] } {
  const { batchComplete, batchChargedCount: charged, batchInvoicedCount: invoiced } = run;
  if (!batchComplete) {
    return {
      title: t('dayClosure.processingTitle'),
      heading: t('dayClosure.hangTight'),
      lines: [underWay()],
    };
  }
  return {
    title: t('common.done'),
    heading: t('dayClosure.allSet'),
    // The server has the charges by now, but no card has been asked yet.
    lines: charged ? dayRunWords(run).lines : [tPlural('dayClosure.invoicesOnWay', invoiced)],
  };

  function underWay(): string {
    if (charged && invoiced) return t('dayClosure.sendingInvoicesMoment', { count: charged + invoiced });
    return charged
      ? tPlural('dayClosure.chargingClientsMoment', charged)
      : tPlural('dayClosure.sendingInvoiceMoment', invoiced);
  }
}

/** What the day's review says of it. Its run may still be going on. */
export function dayRunWords({ batchChargedCount: charged, batchInvoicedCount: invoiced }: Run) {
  const line =
    charged && invoiced
      ? t('dayClosure.chargingAndInvoicing', { charged, invoiced })
      : charged
        ? tPlural('dayClosure.charging', charged)
        : tPlural('dayClosure.processingInvoices', invoiced);
  return {
    title: t('dayClosure.processingTitle'),
    heading: t('dayClosure.allSet'),
    lines: [line, t('dayClosure.resultsLater')],
  };
}
