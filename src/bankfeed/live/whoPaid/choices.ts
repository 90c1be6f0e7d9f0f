import {
  exactSplit,
  kindsFor,
  overTipCap,
  shortAllowed,
} from '../../../../supabase/functions/_shared/bank/differences';
import type { DifferenceKind, LiveFeed } from '../../../../supabase/functions/_shared/bank/types';
import type { TextKey } from '@/i18n/messages';
import type { FeedInvoice, FeedPayment } from '../../types';
import { payableOf, type SplitState, splitState } from '../answerRules';
import { lineOf } from '../feedModel';

// What the owner can choose for a payment, computed from the current feed.

export interface WhoPaidChoices {
  /** The unpaid invoices that the backend proposes. */
  offered: FeedInvoice[];
  /** Invoices that the payment may have paid together with others. */
  splittable: FeedInvoice[];
  /** The clients for whom the payer is known to pay. */
  payerClients: { id: string; name: string }[];
  canRemember: boolean;
  /** The owner said that the payment didn't pay these. */
  rejectedIds: string[];
}

export function choicesFor(
  payment: FeedPayment,
  feed: LiveFeed | undefined,
  invoices: FeedInvoice[],
): WhoPaidChoices {
  const line = lineOf(feed, payment.id);
  return {
    offered: payment.invoiceIds.flatMap(
      (offeredId) => invoices.find(({ id, status }) => id === offeredId && status === 'sent') ?? [],
    ),
    splittable: splittableFor(payment, openInvoicesOf(feed, invoices)),
    payerClients: line?.payerClients ?? [],
    canRemember: line?.canRemember === true,
    rejectedIds: line?.rejectedInvoiceIds ?? [],
  };
}

export function openInvoicesOf(feed: LiveFeed | undefined, invoices: FeedInvoice[]): FeedInvoice[] {
  const open = new Set(feed?.openInvoiceIds);
  return invoices.filter(({ id, status }) => status === 'sent' && open.has(id));
}

/** The open invoices that are smaller than the payment, and not newer. */
export const splittableFor = (
  { amountMinor, currency, date }: FeedPayment,
  open: FeedInvoice[],
): FeedInvoice[] =>
  open.filter(
    (invoice) =>
      invoice.clientId &&
      invoice.faceMinor > 0 &&
      invoice.faceMinor < amountMinor &&
      invoice.currency === currency &&
      (!date || !invoice.createdAt || invoice.createdAt <= date),
  );

export const canSplit = (splittable: FeedInvoice[]): boolean => splittable.length >= 2;

/** False if the payer is known to pay for other clients only. */
export const fitsPayer = (
  { payerClients }: Pick<WhoPaidChoices, 'payerClients'>,
  { clientId }: FeedInvoice,
): boolean => payerClients.length === 0 || payerClients.some(({ id }) => id === clientId);

export interface WhoPaidAnswer {
  payment: FeedPayment;
  pickedId: string | null;
  isSplit: boolean;
  /** In the order in which they were ticked. */
  tickedIds: string[];
  remembers: boolean;
}

export function startingWhoPaidAnswer(payment: FeedPayment, choices: WhoPaidChoices): WhoPaidAnswer {
  const { offered, splittable, canRemember } = choices;
  const isSplittable = canSplit(splittable);
  const paidSeveral = payment.reason === 'several' && isSplittable;
  const [only, ...others] = offered;
  const isSure = only && others.length === 0 && payment.reason !== 'other_client' && fitsPayer(choices, only);
  const together = splittable.filter((invoice) => offered.includes(invoice));
  const areTogether =
    together.length >= 2 && together.every(({ clientId }) => clientId === together[0]!.clientId);
  return {
    payment,
    pickedId: !paidSeveral && isSure ? only.id : null,
    isSplit: paidSeveral || (isSplittable && offered.length === 0),
    tickedIds: paidSeveral && areTogether ? together.map(({ id }) => id) : [],
    remembers: canRemember,
  };
}

/** How much the payment exceeds the invoice. 0 if it matches the invoice's amount with or without the card fee. */
export const gapOf = (paid: number, { amountMinor, faceMinor }: FeedInvoice): number =>
  paid === amountMinor ? 0 : paid - faceMinor;

/** The possible explanations of the gap. */
export const gapKinds = (paid: number, invoice: FeedInvoice): DifferenceKind[] =>
  gapOf(paid, invoice) === 0 ? [] : kindsFor(paid, invoice.faceMinor);

export const isTooMuch = (paid: number, invoice: FeedInvoice): boolean =>
  gapOf(paid, invoice) !== 0 && overTipCap(paid, invoice.faceMinor);

/** Why the gap can't be booked as `kind`, or null. */
export function whyKindRefused(
  kind: DifferenceKind,
  paid: number,
  invoice: FeedInvoice,
  choices: WhoPaidChoices,
): TextKey | null {
  const { clientId, faceMinor, taxed, discountable, unitLines } = invoice;
  if (!fitsPayer(choices, invoice)) return 'bankFeed.clientMismatch';
  if (taxed && kind !== 'bank_fee') return 'bankFeed.differenceTaxed';
  if (kind !== 'tip') {
    if (!clientId || !shortAllowed(paid, faceMinor)) return 'bankFeed.noneFit';
    return kind === 'discount' && !discountable ? 'bankFeed.discountUnavailable' : null;
  }
  if (unitLines || !discountable) return 'bankFeed.tipUnavailable';
  const ofClient = choices.splittable.filter(
    (other) => other.clientId === clientId && !choices.rejectedIds.includes(other.id),
  );
  return exactSplit(paid, ofClient.map(payableOf)) ? 'bankFeed.tipSplitAvailable' : null;
}

/** The amount is exact, but the payer is known to pay for other clients. The owner may still choose this invoice. */
export const isOtherPayers = (paid: number, invoice: FeedInvoice, choices: WhoPaidChoices): boolean =>
  !fitsPayer(choices, invoice) && !isTooMuch(paid, invoice) && gapKinds(paid, invoice).length === 0;

/** The picked invoice, unless it can't be paid any more. */
export const pickedOf = ({ pickedId }: WhoPaidAnswer, { offered }: WhoPaidChoices): FeedInvoice | undefined =>
  offered.find(({ id }) => id === pickedId);

/** The ticked invoices that can still be paid. */
export const tickedOf = ({ tickedIds }: WhoPaidAnswer, { splittable }: WhoPaidChoices): FeedInvoice[] =>
  tickedIds.flatMap((ticked) => splittable.find(({ id }) => id === ticked) ?? []);

export const splitOf = (answer: WhoPaidAnswer, choices: WhoPaidChoices): SplitState =>
  splitState(answer.payment.amountMinor, tickedOf(answer, choices), choices.splittable);
