import { findInvoicePage } from '@/invoicing/clientPage/invoicePageData';
import type { BankLine as Deposit, PaymentIntent } from '../../../local/outside/cards/ledger.ts';
import type { Row } from '../../../local/rows.ts';
import { creditOf } from '../../../supabase/functions/reconcile-statement/csvCredits.ts';
import type { InvoiceItem } from '../../../supabase/functions/_shared/invoices/invoiceItems.ts';
import { people } from '../../support/people.ts';
import { QUANTITIES, type Town, type Visit } from './town';

type Invoice = Pick<
  Row<'invoices'>,
  | 'id'
  | 'client_id'
  | 'invoice_number'
  | 'status'
  | 'total_amount'
  | 'stripe_payment_intent_id'
  | 'stripe_fee'
  | 'items'
> & { created_at: Date; updated_at: Date };

interface CardPayment {
  share_token: string;
  payment_intent_id: string | null;
  status: string;
  is_unmatched: boolean;
  is_sorted_out: boolean;
  uses_credit: boolean;
  is_owner_told: boolean;
}

interface BankLine {
  id: string;
  description: string;
  amount_cents: string;
  posted_on: string;
  match_action: string;
  invoice_ids: string[];
}

interface StatementCredit {
  mode: string;
  amount_cents: string;
  fingerprint: string;
  invoice_ids: string[];
  is_reopened: boolean;
}

const fingerprintOf = (date: string, cents: number, description: string) =>
  creditOf({ date, amount: cents / 100, description }).fingerprint;

/** Throws if anything is wrong with the money. */
export async function check(
  town: Town,
  visits: Visit[],
  payments: PaymentIntent[],
  deposits: Deposit[],
): Promise<void> {
  const { ledger } = town.region.cards;
  const invoices = await town.rows<Invoice>(
    `select id, client_id, created_at, updated_at, invoice_number, status, total_amount, stripe_payment_intent_id, stripe_fee, items from invoices
     order by created_at, id`,
  );
  const jobs = await town.rows<Visit>('select * from jobs order by service_type');
  const recorded = await town.rows<CardPayment>(
    `select payment.*, share_token, exists (
       select from notices where kind = 'unmatched_payment' and about = payment.id::text) as is_owner_told
     from card_payments payment join invoices on invoices.id = invoice_id order by payment.created_at`,
  );
  const refunds = await town.rows<{ invoice_id: string; amount: string }>(
    `select * from invoice_refunds where status = 'succeeded'`,
  );
  const lines = await town.rows<BankLine>(
    'select *, posted_on::text from bank_feed_transactions order by id',
  );
  const credits = await town.rows<StatementCredit>('select * from statement_credits order by fingerprint');
  const fail = (what: string) => {
    const state = {
      invoices,
      jobs: jobs.map(({ id, service_type, invoice_id, payment_status, archived }) => ({
        id,
        service_type,
        invoice_id,
        payment_status,
        archived,
      })),
      payments,
      recorded,
      refunds,
      deposits,
      lines,
      credits,
    };
    const rows = Object.entries(state).map(
      ([name, list]) => `${name}:\n${list.map((row) => JSON.stringify(row)).join('\n')}`,
    );
    throw new Error(`${what}\n${rows.join('\n')}`);
  };

  const isDone = (id: string) => !jobs.find((job) => job.id === id)!.archived;
  for (const [place, { id, service_type }] of visits.entries()) {
    const bills = (what: unknown) => JSON.stringify(what).includes(`"${service_type}"`);
    const live = invoices.filter(({ status, items }) => status !== 'void' && bills(items));
    /** Jobs that are still to be invoiced, or were paid without an invoice. */
    const open = jobs.filter(
      ({ archived, invoice_id, price, service_type: own, extra_items }) =>
        !archived && !invoice_id && Number(price) > 0 && bills([own, extra_items]),
    );
    // A visit that was marked paid by hand can have an invoice that it isn't linked to.
    if (open.some(({ payment_status }) => payment_status === 'paid')) continue;
    const places = live.length + open.length;
    if (places > 1) fail(`${service_type} is billed ${places} times`);
    if (!places && isDone(id)) fail(`${service_type} is billed nowhere`);
    const isForOthers = live.some(({ items }) =>
      visits.some((other) => isDone(other.id) && JSON.stringify(items).includes(`"${other.service_type}"`)),
    );
    if (!isDone(id) && live.some(({ status }) => /draft|sent|failed/.test(status)) && !isForOthers)
      fail(`${service_type} was deleted, and its client is asked to pay`);
    const items = live.flatMap((invoice) => invoice.items as unknown as InvoiceItem[]);
    const billed = items.find(({ description }) => description === service_type);
    if (billed && (billed.quantity ?? null) !== QUANTITIES[place])
      fail(`${service_type} has lost its quantity`);
  }

  /** What refunds and lost disputes gave back to the client. */
  const returnedOf = ({ id }: PaymentIntent) =>
    [
      ...ledger.list('refund').filter(({ status }) => status === 'succeeded'),
      ...ledger.list('dispute').filter(({ status }) => status === 'lost'),
    ]
      .filter(({ payment_intent }) => payment_intent === id)
      .reduce((sum, { amount }) => sum + amount, 0);
  // What deposits paid, by the bank feed and by statements.
  const matched = lines.filter(({ match_action }) => /confirmed/.test(match_action));
  const recordedCredits = credits.filter(({ is_reopened }) => !is_reopened);
  const uses = [
    ...matched.map((line) => ({
      ...line,
      fingerprint: fingerprintOf(line.posted_on, Number(line.amount_cents), line.description),
    })),
    ...recordedCredits,
  ];

  // An announced deposit may be booked with "RECEIVED" added. So deposits that differ only by this word can replace
  // each other.
  const fingerprintsOf = ({ day, cents, description }: Deposit) => {
    const text = description.replace(/ RECEIVED$/, '');
    return [text, `${text} RECEIVED`].map((each) => fingerprintOf(day, cents, each));
  };
  for (const { fingerprint } of uses) {
    const came = deposits.filter((deposit) => fingerprintsOf(deposit).includes(fingerprint));
    const same = came[0] ? fingerprintsOf(came[0]) : [fingerprint];
    const used = uses.filter((one) => same.includes(one.fingerprint));
    if (used.length > came.length)
      fail(`${came.length} deposits count ${used.length} times: ${came[0]?.description}`);
  }

  for (const { invoice_ids, amount_cents } of recordedCredits.filter(({ mode }) => mode === 'income')) {
    const income = invoices.find(({ id }) => invoice_ids.includes(id))!;
    // Invoices without a change since then: these were open when the deposit was booked.
    const owed = invoices.filter(
      ({ client_id, status, updated_at }) =>
        client_id === income.client_id && status === 'sent' && updated_at < income.created_at,
    );
    const sum = owed.reduce((cents, { total_amount }) => cents + Math.round(Number(total_amount) * 100), 0);
    if (sum === Number(amount_cents)) fail(`A deposit for ${owed.length} open invoices counts as new income`);
  }

  const { referral_fee_credits: left } = await town.business();
  const lowered = recorded.filter(({ status, uses_credit }) => uses_credit && status === 'succeeded');
  if (lowered.length + left !== 1)
    fail(`The one referral credit has lowered ${lowered.length} fees, and ${left} are left`);

  for (const invoice of invoices) {
    const wasTried = ledger.list('payment_intent').some(
      (payment) =>
        payment.metadata?.invoice_id === invoice.id &&
        (payment.status === 'requires_payment_method' ||
          // The payment was for an earlier total, and was refunded.
          (returnedOf(payment) && payment.amount !== Math.round(Number(invoice.total_amount) * 100)) ||
          recorded.some((one) => one.payment_intent_id === payment.id && one.is_unmatched)),
    );
    if (invoice.status === 'failed' && !wasTried)
      fail(`Invoice ${invoice.invoice_number} has failed, though no bank has refused it`);

    const charges = payments.filter(
      (payment) =>
        payment.status === 'succeeded' &&
        payment.metadata?.invoice_id === invoice.id &&
        returnedOf(payment) < payment.amount,
    );
    if (charges.length > 1) fail(`Invoice ${invoice.invoice_number} was charged ${charges.length} times`);

    const paying = uses.filter(({ invoice_ids }) => invoice_ids.includes(invoice.id));
    if (paying.length > 1) fail(`${paying.length} deposits pay invoice ${invoice.invoice_number}`);
    if (paying.length && invoice.stripe_payment_intent_id && invoice.status === 'paid')
      fail(`Invoice ${invoice.invoice_number} was paid by card and by a deposit`);
    for (const job of jobs.filter(({ invoice_id }) => invoice_id === invoice.id))
      if ((job.payment_status === 'paid') !== (invoice.status === 'paid'))
        fail(`${job.service_type} is ${job.payment_status}, its invoice ${invoice.status}`);
  }

  for (const payment of payments) {
    const record = recorded.find(({ payment_intent_id }) => payment_intent_id === payment.id);
    const returned = returnedOf(payment);
    const invoice = invoices.find(
      ({ stripe_payment_intent_id, total_amount }) =>
        stripe_payment_intent_id === payment.id && Math.round(Number(total_amount) * 100) === payment.amount,
    );
    if (!invoice) {
      if (returned < payment.amount && !(record?.is_unmatched && record.is_owner_told))
        fail(`Payment ${payment.id} stands nowhere`);
      if (record?.is_unmatched && !record.is_sorted_out) {
        const page = await findInvoicePage(record.share_token);
        if (!page?.document.standing?.text.includes('was received'))
          fail(`Its client doesn't see payment ${payment.id}`);
      }
      continue;
    }
    const isDisputed = ledger
      .list('dispute')
      .some(({ payment_intent, status }) => payment_intent === payment.id && status === 'needs_response');
    const state = isDisputed ? 'disputed' : returned >= payment.amount ? 'refunded' : 'paid';
    if (invoice.status !== state)
      fail(`Invoice ${invoice.invoice_number} is ${invoice.status}, but its payment ${state}`);
    const told = refunds
      .filter(({ invoice_id }) => invoice_id === invoice.id)
      .reduce((sum, { amount }) => sum + Math.round(Number(amount) * 100), 0);
    if (told !== returned) fail(`Of payment ${payment.id} ${returned} cents went back, not ${told}`);
  }
}

/** Throws if work isn't invoiced, or an invoice never left: all clients can be reached, at least by e-mail. */
export async function checkAllInvoiced(town: Town): Promise<void> {
  const left = await town.rows<{ what: string }>(
    `select service_type || ' is still to be invoiced' as what
     from billable_jobs($1, array(select id from jobs))
     union all select 'Invoice ' || invoice_number || ' counts as sent, and never went'
     from invoices where status = 'sent' and last_sent_at is null`,
    people.owner.id,
  );
  if (left.length) throw new Error(left.map(({ what }) => what).join('\n'));
}
