/*
 * Turns the chosen candidate into one call of the database function `record_statement_credit`. The
 * candidate decides what is sent: a visit's amount for a job, a payment for each invoice, or else
 * a drafted invoice for income from a client. Invoices and clients are read again first, and a
 * `Refusal` is thrown where they no longer fit the deposit. The caller learns the outcome by
 * reading the record afterwards, since nothing is returned.
 */
import { Refusal } from '../_shared/answer.ts';
import { invoicesAddUpTo, faceOf, sharesOf } from '../_shared/bank/payable.ts';
import { KEY_LENGTH, learnablePayer } from '../_shared/bank/payerKeys.ts';
import { normalizePayer } from '../_shared/bank/payerText.ts';
import {
  closePayPages,
  depositPayment,
  type DepositPayment,
  bankFeeText,
  refusalIn,
  visitBankFeeText,
} from '../_shared/bank/settleLine.ts';
import type { MatchCandidate, SettleChoice, StatementCredit } from '../_shared/bank/types.ts';
import { incomeDraft } from '../_shared/billing/drafts.ts';
import { businessDayOf } from '../_shared/businessDay.ts';
import { toCents } from '../_shared/money.ts';
import type { Language } from '../_shared/language.ts';
import type { FinanceCaller } from '../_shared/statements/financeCaller.ts';
import { matchInvoiceOf, openOrDraftInvoices } from '../_shared/statements/openOrDraftInvoices.ts';
import { mileageTz } from '../_shared/zone.ts';

/**
 * The description on the invoice that `incomePayment` drafts. `satisfies` makes a language without
 * a text a type error.
 */
const INCOME = { en: 'Payment received', es: 'Pago recibido' } satisfies Record<Language, string>;

/** A row of the table `statement_credits`. */
export interface RecordedCredit {
  /**
   * "exact" stands for an answer without `settle`.
   */
  mode: SettleChoice | 'exact';
  amount_cents: number;
  /**
   * For income, the id of the invoice that was drafted for it.
   */
  invoice_ids: string[];
  job_id: string | null;
  client_id: string | null;
}

/**
 * What the deposit pays according to the chosen proposal (`MatchCandidate`), in the form that the database's
 * `record_statement_credit` takes.
 */
interface Payment {
  /**
   * One for each invoice. Left out for a job and for income.
   */
  payments?: DepositPayment[];
  client_id: string | null;
  visit_cents?: number;
  /**
   * The drafted invoice. Its id is also recorded as the only one in `invoice_ids`.
   */
  income?: { id: string };
  /** The whole amount of an invoice that was paid short. */
  invoice_cents?: number;
  /**
   * Set for an invoice that was paid short, and for every job.
   */
  fee_description?: string;
}

/**
 * Records that the deposit `credit` has paid what the proposal `candidate` names. Throws if the proposal no longer fits
 * the invoices or the visit. If the deposit was recorded meanwhile, nothing changes. `others` are the ids of lines of
 * the bank feed that show other deposits.
 */
export async function recordCredit(
  bookkeeper: FinanceCaller,
  credit: StatementCredit,
  candidate: MatchCandidate,
  mode: RecordedCredit['mode'],
  language: Language,
  others: string[],
): Promise<void> {
  const { server, business } = bookkeeper;
  const { invoiceIds, job } = candidate;
  // A deposit can't lie in the future, as seen from the business's own day. The days are compared
  // as text, which needs the year first, as in "2025-04-10".
  if (credit.date > businessDayOf(business)) throw new Refusal('reconcile_invalid_date');
  // `payments` and `client_id` are taken out because they are passed on separately. What remains
  // in `paid` goes into `p_match`. A job comes before invoices if a candidate has both.
  const {
    payments = [],
    client_id,
    ...paid
  } = job
    ? {
        client_id: candidate.clientId!,
        visit_cents: job.cents,
        fee_description: visitBankFeeText(language, candidate.clientName!),
      }
    : invoiceIds.length
      ? await invoicePayment(bookkeeper, credit, candidate, mode, language)
      : await incomePayment(bookkeeper, credit, candidate.clientId!, language);

  // A database function runs in one transaction: if it fails, neither the record nor any payment
  // is kept.
  const { error } = await server.rpc('record_statement_credit', {
    p_credit: {
      user_id: business.id,
      fingerprint: credit.fingerprint,
      mode,
      amount_cents: toCents(credit.amount),
      credited_on: credit.date,
      invoice_ids: paid.income ? [paid.income.id] : invoiceIds,
      job_id: job?.id,
      client_id,
      is_advised: !!credit.trusted,
    },
    p_payments: payments,
    p_match: { ...paid, payer_key: payerToRemember(bookkeeper, credit, candidate), other_lines: others },
    p_zone: mileageTz(business.tzid, business.country) ?? 'UTC',
  });
  // `rpc` reports the database's error in its result instead of throwing it, so it has to be
  // thrown here.
  if (error) throw refusalIn(error);
}

async function invoicePayment(
  bookkeeper: FinanceCaller,
  { amount, date }: StatementCredit,
  { invoiceIds, short, tipCents }: MatchCandidate,
  mode: RecordedCredit['mode'],
  language: Language,
): Promise<Payment> {
  // Must come before the invoices are read and checked. Otherwise a client could start to pay
  // online after the check, and the invoice would be paid twice.
  await closePayPages(bookkeeper, invoiceIds).catch((error: unknown) => {
    // If the client's page for paying online couldn't be closed, the client can still pay there. So the deposit isn't
    // recorded.
    throw error instanceof Refusal ? new Refusal('reconcile_payment_in_progress') : error;
  });
  const rows = await openOrDraftInvoices(bookkeeper, invoiceIds);
  const received = toCents(amount);
  const invoices = rows.map((row) => matchInvoiceOf(bookkeeper, row));
  // Fewer rows than ids mean that at least one invoice is no longer open or a draft.
  if (rows.length < invoiceIds.length) throw new Refusal('reconcile_invoice_changed');
  // A deposit can't pay an invoice that is dated after it. One such invoice is enough to refuse
  // them all.
  if (invoices.some((invoice) => invoice.date > date)) throw new Refusal('reconcile_invalid_date');

  const [first] = invoices;
  // The user agreed to a shortfall against a certain total. If the invoice's total has changed
  // since, that answer no longer holds.
  if (short && faceOf(first!) !== short.invoiceCents) throw new Refusal('reconcile_invoice_changed');
  if (mode === 'discount' && !first!.discountable) throw new Refusal('reconcile_accept_unsupported');
  if (tipCents && !first!.takesTip) throw new Refusal('reconcile_accept_unsupported');
  // With a tip, the first invoice and the tip must make up the deposit to the cent: 10000 and 1500
  // fit 11500. An invoice paid short is exempt below, since its sum can't fit.
  const isFitting = tipCents ? faceOf(first!) + tipCents === received : invoicesAddUpTo(received, invoices);
  if (!short && !isFitting) throw new Refusal('reconcile_amount_mismatch');
  const kind = mode === 'discount' ? mode : tipCents ? 'tip' : null;
  const shares = sharesOf(received, invoices);
  // A single invoice gets the whole deposit, including a tip or a shortfall. Several get their
  // shares, which are found by position, so `rows` and `invoices` must keep the same order. The
  // first invoice's client stands for the whole deposit.
  return {
    payments: rows.map((row, at) =>
      depositPayment(row, rows.length > 1 ? shares[at]! : received, kind, language),
    ),
    client_id: first!.clientId ?? null,
    ...(short && { invoice_cents: short.invoiceCents, fee_description: bankFeeText(language, rows[0]!) }),
  };
}

async function incomePayment(
  { server, business }: FinanceCaller,
  { amount, date }: StatementCredit,
  clientId: string,
  language: Language,
): Promise<Payment> {
  const read = server.from('clients').select().match({ id: clientId, user_id: business.id });
  const { data: client } = await read.maybeSingle().throwOnError();
  // The client may have been deleted since the proposal was made, or may not belong to this
  // business.
  if (!client) throw new Refusal('reconcile_client_changed');
  // Dated to the day of the deposit. The price is the deposit's amount as it stands, not in cents.
  const income = incomeDraft({ business, client }, { description: INCOME[language], price: amount }, date);
  return { client_id: client.id, income };
}

function payerToRemember(
  { region, owner }: FinanceCaller,
  { description, trusted }: StatementCredit,
  { note }: MatchCandidate,
): string | null {
  // Null means that nothing is learned about the payer: for a trusted deposit, for a candidate
  // with the note "amount", and for a description that `learnablePayer` turns down.
  if (trusted || note === 'amount' || !learnablePayer(description, owner, region)) return null;
  // Whatever is compared with this key has to be normalized and cut to the same length.
  return normalizePayer(description).slice(0, KEY_LENGTH);
}
