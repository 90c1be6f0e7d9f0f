/*
 * Asks the user, in one dialog, how a proposed deposit should be recorded, and returns the answer
 * without recording anything. The candidate decides both halves of the dialog: answersFor gives
 * the choices and questionOn the title and message. The two must stay in step, so a new kind of
 * candidate needs a branch in each.
 */
import { type Choice, chooseDialog, type ChooseRequest } from '@/core/dialogs';
import { amountWithCents, fromCents } from '@/core/money';
import { t } from '@/i18n/messages';
import type {
  MatchCandidate,
  SettleChoice,
  StatementCredit,
} from '../../../supabase/functions/_shared/bank/types';
import { dayText, type InvoiceIndex, invoiceName, prepaidNote } from './reviewTexts';

/**
 * Refusing the candidate is an answer too, and differs from null, which leaves the deposit
 * undecided.
 */
type Answer = SettleChoice | 'reject';

/**
 * Asks how to record a deposit that is less than the invoice's amount, that pays for a visit, or that is other income.
 * Returns null if the user cancels.
 */
export async function askHowToRecord(
  candidate: MatchCandidate,
  credit: StatementCredit,
  invoiceIndex: InvoiceIndex,
): Promise<Answer | null> {
  // Each answer is paired with its label, because the dialog returns only a position. A
  // discountable short payment gives 0 for discount, 1 for full and 2 for reject; a visit or
  // income gives 0 for itself and 1 for reject.
  const choices: [Answer, Choice][] = [
    ...answersFor(candidate, credit),
    ['reject', { label: t('invoices.reconcileShortNotThis'), icon: 'close-circle-outline' }],
  ];
  const chosen = await chooseDialog({
    ...questionOn(candidate, credit, invoiceIndex),
    items: choices.map(([, choice]) => choice),
  });
  // A position outside the list also counts as cancelled.
  return chosen === null ? null : (choices[chosen]?.[0] ?? null);
}

function answersFor({ short, job }: MatchCandidate, { amount }: StatementCredit): [Answer, Choice][] {
  const icon = 'checkmark-circle-outline';
  if (!short) {
    return job
      ? [['job', { label: t('invoices.reconcileMarkVisitPaid'), icon }]]
      : [['income', { label: t('invoices.reconcileRecordIncome'), icon }]];
  }
  // The invoice is in cents and the deposit is not, so it is converted before subtracting: 10000
  // becomes 100, and 100 less 90 received leaves a discount of 10.
  const total = fromCents(short.invoiceCents);
  const full = t('invoices.reconcileShortFull', { total: amountWithCents(total) });
  const discount = t('invoices.reconcileShortAccept', {
    received: amountWithCents(amount),
    discount: amountWithCents(total - amount),
  });
  // Without discountable, paying in full is the only way to accept, and it moves up to position 0.
  return [
    ...(short.discountable ? [['discount', { label: discount, icon: 'pencil' }] as [Answer, Choice]] : []),
    ['full', { label: full, icon }],
  ];
}

function questionOn(
  { short, job, invoiceIds, clientName, hasInvoices }: MatchCandidate,
  credit: StatementCredit,
  invoiceIndex: InvoiceIndex,
): Omit<ChooseRequest, 'items'> {
  const client = clientName || t('term.client');
  const received = amountWithCents(credit.amount);
  if (job) {
    return {
      title: t('invoices.reconcileVisitTitle', { client, received, date: dayText(job.date) }),
      message: `${job.service} · ${amountWithCents(fromCents(job.cents))}`,
    };
  }
  // For a client with invoices, the message adds that the money could count twice, as income and
  // again when an invoice is paid.
  if (!short) {
    const body = t('invoices.reconcileIncomeBody');
    return {
      title: t('invoices.reconcileIncomeTitle', { client, received }),
      message: hasInvoices ? `${body}\n\n${t('invoices.reconcileIncomeTwice')}` : body,
    };
  }
  const body = t(short.discountable ? 'invoices.reconcileShortBody' : 'invoices.reconcileShortBodyNoAccept', {
    received,
    invoice: invoiceName(invoiceIndex[invoiceIds[0] ?? '']),
    total: amountWithCents(fromCents(short.invoiceCents)),
  });
  const prepaid = prepaidNote(short);
  return { title: t('invoices.reconcileShortTitle'), message: prepaid ? `${body}\n\n${prepaid}` : body };
}
