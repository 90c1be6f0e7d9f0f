import { candidateKey } from '../_shared/bank/candidateKey.ts';
import type { HandPayment } from '../_shared/bank/bookedByHand.ts';
import { kindsFor, paidTogether } from '../_shared/bank/differences.ts';
import type { Client, ClientFinder } from '../_shared/bank/namedClients.ts';
import { matchesNoClient, ownMoneyLine } from '../_shared/bank/notClients.ts';
import { askedFor, faceOf } from '../_shared/bank/payable.ts';
import { shortEnough } from '../_shared/bank/shortPayments.ts';
import type { MatchCandidate, MatchInvoice, StatementCredit, StatementMatch } from '../_shared/bank/types.ts';
import { daysAfter } from '../_shared/businessDay.ts';
import { toCents } from '../_shared/money.ts';
import type { Bookkeeper } from '../_shared/statements/bookkeeper.ts';
import type { RecordedBefore } from './matchCredits.ts';

const PROPOSED = 3;
/** How long after a payment an invoice of that amount is marked paid for it, at most, if it is done at once. */
const PAID_WINDOW_DAYS = 3;

export interface Visit {
  id: string;
  client_id: string;
  scheduled_date: string;
  service_type: string | null;
  price: number;
}

/**
 * For credits that match no invoice of the client whom they name: proposes a visit that was never billed, an invoice
 * that it pays with a tip, or to record the money as income, unless it is `booked` already. It may also have been for
 * payments `byHand` and `owed` invoices that no known deposit has paid.
 */
export function withUnbilledWork(
  { region, owner }: Bookkeeper,
  match: StatementMatch,
  visits: Visit[],
  clientsIn: ClientFinder,
  byHand: HandPayment[],
  owed: MatchInvoice[],
  booked: ReadonlySet<string>,
  { recorded, refused }: { recorded: RecordedBefore[]; refused: Record<string, string[]> },
): StatementMatch {
  const isFromClient = ({ blocked, reversed, trusted, description }: StatementCredit) =>
    !blocked &&
    !reversed &&
    !trusted &&
    !matchesNoClient(description, region) &&
    !ownMoneyLine(description, owner);
  // An equal amount of somebody else's invoice is no match for a credit that names its payer.
  const clientOf = new Map(owed.map(({ id, clientId }) => [id, clientId]));
  const isOthers = ({ credit, candidates }: StatementMatch['review'][number]) => {
    const named = clientsIn(credit.description);
    const isOfOthers = ({ note, invoiceIds }: MatchCandidate) =>
      note === 'same_amount' && !named.some(({ id }) => id === clientOf.get(invoiceIds[0]!));
    return candidates.length > 0 && candidates.every(isOfOthers);
  };
  const open = [
    ...match.unmatched.map((credit) => ({ credit, candidates: [] as MatchCandidate[] })),
    ...match.review.filter(isOthers),
  ].filter(({ credit }) => isFromClient(credit));

  const visitsOf = Map.groupBy(visits, ({ client_id }) => client_id);
  const paymentsOf = Map.groupBy(byHand, ({ clientId }) => clientId);
  const owedBy = Map.groupBy(owed, ({ clientId }) => clientId);
  const found = new Map(
    open.flatMap(({ credit, candidates }) => {
      const clients = clientsIn(credit.description);
      // Two clients can pay together. As income, that would count again once their invoices are marked as paid.
      const mayBeForAll = clients.flatMap(({ id }) => [
        ...(paymentsOf.get(id) ?? []),
        ...(owedBy.get(id) ?? []),
      ]);
      const isNoIncome =
        booked.has(credit.fingerprint) ||
        (clients.length > 1 && paidTogether(toCents(credit.amount), mayBeForAll));
      const proposed = clients
        .filter(({ id }) => !isRecordedFor(id, credit, recorded))
        .flatMap((client) =>
          proposalsFor(credit, client, {
            visits: visitsOf.get(client.id) ?? [],
            payments: paymentsOf.get(client.id) ?? [],
            owed: owedBy.get(client.id) ?? [],
          }),
        )
        .filter(({ note }) => note !== 'income' || !isNoIncome)
        .filter((candidate) => !refused[credit.fingerprint]?.includes(candidateKey(candidate)))
        .slice(0, PROPOSED);
      return proposed.length ? [[credit, { credit, candidates: [...proposed, ...candidates] }]] : [];
    }),
  );
  return {
    ...match,
    review: [...match.review.filter(({ credit }) => !found.has(credit)), ...found.values()],
    unmatched: match.unmatched.filter((credit) => !found.has(credit)),
  };
}

/** Another document, or another reading of the same photo, can tell of one deposit in other words. */
export const isRecordedFor = (
  clientId: string,
  { date, amount }: StatementCredit,
  recorded: RecordedBefore[],
): boolean =>
  recorded.some(
    ({ client_id, credited_on, amount_cents }) =>
      client_id === clientId && credited_on === date && amount_cents === toCents(amount),
  );

/** As the database's `private.is_billable` has them. */
export async function unbilledVisits({ server, business }: Bookkeeper): Promise<Visit[]> {
  const { data } = await server
    .from('jobs')
    .select('id, client_id, scheduled_date, service_type, price')
    .match({ user_id: business.id, status: 'completed', archived: false })
    .in('payment_status', ['unpaid', 'invoiced', 'failed'])
    .gt('price', 0)
    .is('invoice_id', null)
    .is('bill_to_invoice_id', null)
    .is('seasonal_plan_id', null)
    .is('quote_visit_id', null)
    .is('stripe_payment_intent_id', null)
    .not('client_id', 'is', null)
    .not('scheduled_date', 'is', null)
    .order('scheduled_date')
    .order('id')
    .throwOnError();
  return data;
}

function proposalsFor(
  { amount, date }: StatementCredit,
  { id: clientId, name: clientName }: Client,
  { visits, payments, owed }: { visits: Visit[]; payments: HandPayment[]; owed: MatchInvoice[] },
): MatchCandidate[] {
  const cents = toCents(amount);
  const since = daysAfter(date, -PAID_WINDOW_DAYS);
  const mayBePaid = [...payments.filter((one) => one.date >= since), ...owed].map((one) =>
    askedFor(cents, one),
  );
  const soon = daysAfter(date, PAID_WINDOW_DAYS);
  if (mayBePaid.some((one) => one.cents === cents && one.date <= soon)) return [];

  const own = visits.filter((visit) => visit.scheduled_date <= date);
  const exact = own.filter(({ price }) => toCents(price) === cents);
  const short = own.filter(({ price }) => shortEnough(cents, toCents(price)));
  const proposed = (exact.length ? exact : short).map((visit) => ({
    invoiceIds: [],
    note: exact.length ? 'job_exact' : 'job_short',
    clientId,
    clientName,
    job: {
      id: visit.id,
      date: visit.scheduled_date,
      service: visit.service_type ?? '',
      cents: toCents(visit.price),
    },
    ...(!exact.length && { short: { invoiceCents: toCents(visit.price), discountable: true } }),
  }));
  if (proposed.length) return proposed;
  // As income, the money would count twice: owners may mark invoices paid weeks later, several at once, and would still
  // ask for those that are open.
  if (mayBePaid.some((one) => one.cents === cents) || paidTogether(cents, mayBePaid)) return [];
  const tipped = owed.filter((invoice) => kindsFor(cents, faceOf(invoice)).includes('tip'));
  if (!tipped.length) return [{ invoiceIds: [], note: 'income', clientId, clientName }];
  return tipped
    .filter((invoice) => invoice.takesTip && invoice.selectable && invoice.date <= date)
    .map((invoice) => ({ invoiceIds: [invoice.id], note: 'tip', tipCents: cents - faceOf(invoice) }));
}
