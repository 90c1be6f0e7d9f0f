import { Refusal } from '../answer.ts';
import { makeWayForPayment, runningPayment } from '../cards/payments.ts';
import { type PaymentContext, refuseProcessorError } from '../cards/processor.ts';
import type { Row } from '../database.ts';
import { fromCents, round2Money } from '../money.ts';
import type { Language } from '../language.ts';
import { mileageTz } from '../zone.ts';
import { checkDifference, checkSplit, type ConfirmSelection } from './differences.ts';
import { amountsOf, isOpen, type StoredInvoice, type StoredLine } from './feedState.ts';
import type { BankContext } from './importBanks.ts';
import { pricesAddUpTo, taxCents } from './invoiceFacts.ts';
import { sharesOf } from './payable.ts';
import type { DifferenceKind, MatchReason } from './types.ts';

const WORDS = {
  en: { discount: 'Discount', tip: 'Tip', fee: 'Bank fee', invoice: 'invoice' },
  es: { discount: 'Descuento', tip: 'Propina', fee: 'Comisión del banco', invoice: 'factura' },
} satisfies Record<Language, object>;

export const bankFeeText = (language: Language, { invoice_number }: Pick<StoredInvoice, 'invoice_number'>) =>
  `${WORDS[language].fee}, ${WORDS[language].invoice} ${invoice_number ?? '—'}`;

export const visitBankFeeText = (language: Language, clientName: string) =>
  `${WORDS[language].fee}, ${clientName}`;

/** How one deposit pays one invoice, as the database's `private.receive_deposit` takes it. */
export interface DepositPayment {
  id: string;
  version: string;
  /**
   * The columns that the payment changes. Without them, a passed-on card fee is taken off the total, as it wasn't paid.
   */
  changes?: Partial<
    Pick<StoredInvoice, 'items' | 'total_amount' | 'fees_passed' | 'gst_amount' | 'secondary_tax_amount'>
  >;
  /** What was received, if that is less than the invoice asks for but counts as payment in full. */
  received_cents?: number;
}

type PayableRow = Pick<
  StoredInvoice,
  | 'id'
  | 'updated_at'
  | 'total_amount'
  | 'net_amount'
  | 'fees_passed'
  | 'items'
  | 'gst_amount'
  | 'secondary_tax_amount'
>;

/**
 * A discount or a tip is added to the invoice as a line, so that the total is what was received. The taxes change in
 * proportion.
 */
export function depositPayment(
  invoice: PayableRow,
  receivedCents: number,
  kind: DifferenceKind | null,
  language: Language,
): DepositPayment {
  const { cents, faceCents } = amountsOf(invoice);
  const { id, updated_at: version } = invoice;
  if (kind !== 'discount' && kind !== 'tip') {
    const isFeePaid = receivedCents === cents && cents > faceCents;
    return {
      id,
      version,
      ...(isFeePaid && { changes: { total_amount: fromCents(cents) } }),
      ...(receivedCents < faceCents && { received_cents: receivedCents }),
    };
  }
  const items = Array.isArray(invoice.items) ? invoice.items : [];
  const received = fromCents(receivedCents);
  const taxIn = (tax: number) => round2Money((tax * receivedCents) / faceCents);
  const taxes = {
    gst_amount: taxIn(invoice.gst_amount),
    secondary_tax_amount: invoice.secondary_tax_amount && taxIn(invoice.secondary_tax_amount),
  };
  // If the other lines' prices are without tax, so is this line's.
  const taxChange = pricesAddUpTo(items, faceCents) ? 0 : taxCents(taxes) - taxCents(invoice);
  const difference = {
    description: WORDS[language][kind],
    price: fromCents(receivedCents - faceCents - taxChange),
  };
  return {
    id,
    version,
    changes: {
      items: [...items, difference],
      total_amount: received,
      fees_passed: false,
      ...taxes,
    },
  };
}

interface LineMatch {
  selection: ConfirmSelection;
  action: 'confirmed' | 'auto_confirmed';
  reason: MatchReason;
  /** Remembered for the client. */
  payerKey?: string | null;
  /** The keys under which the payer is remembered already. */
  knownKeys?: string[];
  /** The owner says that this isn't the deposit that a statement has recorded. */
  isOther?: boolean;
  language: Language;
}

export const invoiceIdsOf = (selection: ConfirmSelection): string[] =>
  selection.mode === 'split' ? selection.invoiceIds : [selection.invoiceId];

/** Marks the invoices as paid by the line. Returns whether anything changed. */
export async function settleLine(
  banks: BankContext,
  { id, amount_cents }: StoredLine,
  { selection, action, reason, payerKey, knownKeys = [], isOther = false, language }: LineMatch,
): Promise<boolean> {
  const invoices = await freshInvoices(banks, invoiceIdsOf(selection));
  const [first] = invoices as [Row<'invoices'>];
  const shares = sharesOf(amount_cents, invoices.map(amountsOf));
  const obstacle =
    selection.mode === 'split'
      ? checkSplit(
          amount_cents,
          invoices.map(({ client_id }, at) => ({ clientId: client_id, cents: shares[at]! })),
        )
      : selection.mode === 'difference'
        ? checkDifference(amount_cents, amountsOf(first).faceCents, selection.kind, selection.cents)
        : amount_cents === shares[0]
          ? null
          : 'bank_feed_difference_mismatch';
  if (obstacle) throw new Refusal(obstacle);

  const kind = selection.mode === 'difference' ? selection.kind : null;
  const payments = invoices.map((invoice, at) =>
    depositPayment(invoice, invoices.length > 1 ? shares[at]! : amount_cents, kind, language),
  );
  const settle = banks.server.rpc('settle_bank_line', {
    p_line_id: id,
    p_payments: payments,
    p_match: {
      action,
      reason,
      kind,
      difference_cents: selection.mode === 'difference' ? selection.cents : null,
      fee_description: bankFeeText(language, first),
      payer_key: first.client_id ? payerKey : null,
      payer_client: first.client_id,
      known_keys: knownKeys,
      is_other: isOther,
    },
    p_zone: mileageTz(banks.owner.tzid, banks.owner.country) ?? 'UTC',
  });
  const { data, error } = await settle;
  if (error?.message === 'reconcile_invoice_changed') throw new Refusal('bank_feed_difference_mismatch');
  if (error) throw refusalIn(error);
  return data;
}

/** Closes the invoices' open pay pages, so that no client pays a second time. */
export async function closePayPages(cards: PaymentContext, invoiceIds: string[]): Promise<void> {
  const closing = invoiceIds.map(async (id) => makeWayForPayment(cards, await runningPayment(cards, id)));
  if ((await Promise.all(closing).catch(refuseProcessorError)).some((obstacle) => obstacle))
    throw new Refusal('reconcile_payment_in_progress');
}

async function freshInvoices(banks: BankContext, ids: string[]): Promise<Row<'invoices'>[]> {
  const { server, owner } = banks;
  await closePayPages(banks, ids);
  const read = server.from('invoices').select().match({ user_id: owner.id, type: 'invoice' }).in('id', ids);
  const found = (await read.throwOnError()).data;
  // Paid or removed meanwhile.
  if (found.length < ids.length || !found.every(isOpen)) throw new Refusal('bank_feed_not_found');
  return ids.map((id) => found.find((invoice) => invoice.id === id)!);
}

/** The database refuses with a code as its message. Any other error is a fault. */
export function refusalIn(error: { message: string }): Error {
  const { message } = error;
  if (!/^(bank_feed|reconcile)_\w+$/.test(message))
    return Object.assign(new Error(message), { cause: error });
  return new Refusal(message);
}
