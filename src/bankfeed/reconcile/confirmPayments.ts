import { z } from 'zod';
import { fromCents } from '@/core/money';
import { getLanguage, t, type TextKey } from '@/i18n/messages';
import type { InvoiceIndexEntry } from '../../../supabase/functions/_shared/bank/types';
import { invoke, ReconcileCallError, type SettledElsewhere, settledElsewhere } from './reconcileCall';
import { confirmBody, type ConfirmItem, countOf } from './review';

const CONFIRM_MS = 35_000;

export interface ReconcileSummary {
  /** Invoices marked paid. A visit or other income counts as one. */
  paidCount: number;
  totalAmount: number;
  /** A line for each payment that wasn't recorded, or may not have been. */
  failures: string[];
  /** What the user must know about payments that were recorded. */
  warnings: string[];
}

const Confirmed = z.object({
  amountCents: z.number().catch(0),
  prepaidWarnings: z.array(z.unknown()).catch([]),
});

const SETTLED_TEXTS: Record<SettledElsewhere['mode'], TextKey> = {
  discount: 'invoices.reconcileSettledAsAccept',
  full: 'invoices.reconcileSettledAsFull',
  job: 'invoices.reconcileSettledAsExact',
  income: 'invoices.reconcileSettledAsExact',
  exact: 'invoices.reconcileSettledAsExact',
};

interface Options {
  invoiceIndex: Record<string, InvoiceIndexEntry>;
  /** Once this returns false, no further payment is recorded. */
  isCurrent: () => boolean;
  onProgress: (done: number) => void;
}

/** Records the payments one after another. A failed one doesn't stop the others. */
export async function confirmPayments(
  items: ConfirmItem[],
  { invoiceIndex, isCurrent, onProgress }: Options,
): Promise<ReconcileSummary> {
  let paidCount = 0;
  let totalCents = 0;
  const failures: string[] = [];
  const warnings = new Set<string>();

  for (const [index, item] of items.entries()) {
    if (!isCurrent()) break;
    const label = labelOf(item, invoiceIndex);
    try {
      const { amountCents, prepaidWarnings } = await confirmPayment(item);
      paidCount += countOf(item);
      totalCents += amountCents;
      if (prepaidWarnings.length) warnings.add(t('invoices.reconcilePrepaidWarning'));
    } catch (failure) {
      if (!(failure instanceof ReconcileCallError)) throw failure;
      const settled = settledElsewhere(failure.code, failure.settled);
      if (settled) {
        paidCount += countOf(item);
        totalCents += settled.amountCents;
        warnings.add(`${label}: ${t(SETTLED_TEXTS[settled.mode])}`);
      } else {
        const text = failure.transport ? t('invoices.reconcileUnknownOutcome') : failure.message;
        failures.push(`${label}: ${text}`);
      }
    }
    onProgress(index + 1);
  }
  return { paidCount, totalAmount: fromCents(totalCents), failures, warnings: [...warnings] };
}

/** Sends the payment again if no answer comes. The server doesn't record it twice. */
async function confirmPayment(item: ConfirmItem) {
  const body = confirmBody(item, getLanguage());
  const send = () => invoke('confirm-statement-payment', body, CONFIRM_MS);
  const answer = await send().catch((failure: unknown) => {
    if (failure instanceof ReconcileCallError && failure.transport) return send();
    throw failure;
  });
  return Confirmed.parse(answer);
}

function labelOf(item: ConfirmItem, invoiceIndex: Record<string, InvoiceIndexEntry>): string {
  if (item.clientId) {
    const what = t(item.jobId ? 'term.visit' : 'phase7.exportIncome');
    return `${what} · ${item.credit.description}`;
  }
  return item.invoiceIds.map((id) => `INV-${invoiceIndex[id]?.number ?? '?'}`).join(' + ');
}
