import type { PaymentIntent } from '../../../local/outside/cards/ledger.ts';
import type { Row } from '../../../local/rows.ts';
import type { Town, Visit } from './town';

type Invoice = Pick<
  Row<'invoices'>,
  'id' | 'invoice_number' | 'status' | 'total_amount' | 'stripe_payment_intent_id' | 'stripe_fee' | 'items'
>;

interface CardPayment {
  payment_intent_id: string | null;
  status: string;
  is_unmatched: boolean;
  owner_told_at: Date | null;
}

interface BankLine {
  id: string;
  description: string;
  amount_cents: string;
  match_action: string;
  invoice_ids: string[];
}

/** Raises what is wrong with the money. */
export async function check(town: Town, visits: Visit[], payments: PaymentIntent[]): Promise<void> {
  const invoices = await town.rows<Invoice>(
    `select id, invoice_number, status, total_amount, stripe_payment_intent_id, stripe_fee, items from invoices
     order by created_at, id`,
  );
  const jobs = await town.rows<Visit>('select * from jobs order by service_type');
  const recorded = await town.rows<CardPayment>('select * from card_payments order by created_at');
  const lines = await town.rows<BankLine>('select * from bank_feed_transactions order by id');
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
      lines,
    };
    const rows = Object.entries(state).map(
      ([name, list]) => `${name}:\n${list.map((row) => JSON.stringify(row)).join('\n')}`,
    );
    throw new Error(`${what}\n${rows.join('\n')}`);
  };

  for (const { id, service_type } of visits) {
    // Whoever paid a visit by hand can get an invoice for it, which the visit doesn't know of.
    const { payment_status, invoice_id } = jobs.find((job) => job.id === id)!;
    if (payment_status === 'paid' && !invoice_id) continue;
    const live = invoices.filter(
      ({ status, items }) => status !== 'void' && JSON.stringify(items).includes(`"${service_type}"`),
    );
    if (live.length > 1) fail(`${service_type} has ${live.length} live invoices`);
  }

  for (const invoice of invoices) {
    const charges = payments.filter(
      ({ status, metadata }) => status === 'succeeded' && metadata?.invoice_id === invoice.id,
    );
    const unrefunded = charges.filter(({ id }) => {
      const back = town.region.cards.ledger
        .list('refund')
        .filter(({ payment_intent }) => payment_intent === id);
      return !back.length;
    });
    if (unrefunded.length > 1)
      fail(`Invoice ${invoice.invoice_number} was charged ${unrefunded.length} times`);

    const deposits = lines.filter(
      ({ match_action, invoice_ids }) => /confirmed/.test(match_action) && invoice_ids.includes(invoice.id),
    );
    if (deposits.length > 1) fail(`${deposits.length} deposits pay invoice ${invoice.invoice_number}`);
    if (deposits.length && invoice.stripe_payment_intent_id && invoice.status === 'paid')
      fail(`Invoice ${invoice.invoice_number} was paid by card and by a deposit`);
    for (const job of jobs.filter(({ invoice_id }) => invoice_id === invoice.id))
      if ((job.payment_status === 'paid') !== (invoice.status === 'paid'))
        fail(`${job.service_type} is ${job.payment_status}, its invoice ${invoice.status}`);
  }

  for (const payment of payments) {
    const record = recorded.find(({ payment_intent_id }) => payment_intent_id === payment.id);
    const isOnInvoice = invoices.some(
      ({ stripe_payment_intent_id, status, total_amount }) =>
        stripe_payment_intent_id === payment.id &&
        ['paid', 'refunded', 'disputed'].includes(status) &&
        Math.round(Number(total_amount) * 100) === payment.amount,
    );
    const isRefunded = town.region.cards.ledger
      .list('refund')
      .some(({ payment_intent }) => payment_intent === payment.id);
    if (!isOnInvoice && !isRefunded && !(record?.is_unmatched && record.owner_told_at))
      fail(`Payment ${payment.id} stands nowhere`);
  }
}
