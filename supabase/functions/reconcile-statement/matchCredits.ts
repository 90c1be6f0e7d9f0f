import { depositsBookedByHand, handPayments } from '../_shared/bank/bookedByHand.ts';
import { paidAmountsOf } from '../_shared/bank/invoiceFacts.ts';
import { strongReference } from '../_shared/bank/invoiceReferences.ts';
import { matchStatement } from '../_shared/bank/matchStatement.ts';
import { namedClients } from '../_shared/bank/namedClients.ts';
import { matchesNoClient, ownMoneyLine, payoutLine } from '../_shared/bank/notClients.ts';
import { knownClients } from '../_shared/bank/payerKeys.ts';
import { normalizePayer } from '../_shared/bank/payerText.ts';
import type {
  MatchInvoice,
  PayerAliases,
  ShortRule,
  StatementCredit,
  StatementMatch,
} from '../_shared/bank/types.ts';
import { businessDayOf, daysAfter } from '../_shared/businessDay.ts';
import { toCents } from '../_shared/money.ts';
import type { Bookkeeper } from '../_shared/statements/bookkeeper.ts';
import { advisedDeposits } from '../_shared/statements/advisedDeposits.ts';
import { isSameDeposit, type SettledLine, settledLines } from '../_shared/statements/feedDeposits.ts';
import { matchInvoiceOf, type OwedInvoice, owedInvoices } from '../_shared/statements/owedInvoices.ts';
import { withUnbilledWork } from './unbilledWork.ts';

/** Invoices may be marked paid long before their payment shows on a statement. */
const PAID_BEFORE_DAYS = 90;
/** How far back what was recorded may bear on the first deposit. */
const RECORDED_BEFORE_DAYS = 3;

export interface CreditsMatch extends StatementMatch {
  owed: OwedInvoice[];
  lines: SettledLine[];
  /** How many credits are payouts of card processors. */
  payouts: number;
}

/** Finds what each credit may have paid: an invoice, else a visit that was never billed, else other work of a client. */
export async function matchCredits(bookkeeper: Bookkeeper, all: StatementCredit[]): Promise<CreditsMatch> {
  const first = all.map(({ date }) => date).reduce((a, b) => (a < b ? a : b), '9999-12-31');
  const [owed, paid, byHand, history, lines, { clientsIn, provesPayer }] = await Promise.all([
    owedInvoices(bookkeeper),
    paidInvoices(bookkeeper, daysAfter(first, -PAID_BEFORE_DAYS)),
    handPayments(bookkeeper.server, bookkeeper.business, first),
    historyOf(bookkeeper, daysAfter(first, -RECORDED_BEFORE_DAYS)),
    settledLines(bookkeeper, first),
    namedClients(bookkeeper.server, bookkeeper.business.id),
  ]);
  // Clients write "settlement" too, so a line that names an open invoice is no payout.
  const isPayout = ({ trusted, description }: StatementCredit) =>
    !trusted &&
    payoutLine(description, bookkeeper.region) &&
    !owed.some(({ invoice_number }) => strongReference(description, invoice_number));
  const credits = all.filter((credit) => !isPayout(credit));
  const recorded = Object.fromEntries(
    [...history.recorded.map((credit) => credit.fingerprint), ...inFeed(credits, lines)].map(
      (fingerprint) => [fingerprint, true],
    ),
  );
  const idsIn = (description: string) => clientsIn(description).map(({ id }) => id);
  const booked = depositsBookedByHand(
    credits
      .filter(({ trusted, reversed, fingerprint }) => !trusted && !reversed && !recorded[fingerprint])
      .map((credit) => ({ ...credit, id: credit.fingerprint, cents: toCents(credit.amount) })),
    byHand,
    (description) => {
      const known = knownClients(normalizePayer(description), history.payers);
      return known.length ? known : idsIn(description);
    },
  );
  const open = owed.map((invoice) => matchInvoiceOf(bookkeeper, invoice));
  const match = matchStatement(
    credits,
    open,
    [
      ...paid,
      ...advisedDeposits(history.recorded).map((deposit) => ({
        ...deposit,
        id: '',
        number: null,
        clientName: '',
      })),
    ],
    history.payers,
    true,
    recorded,
    history.shortRules,
    history.refused,
    idsIn,
    booked,
    (description, ...rest) =>
      provesPayer(description, ...rest) &&
      !matchesNoClient(description, bookkeeper.region) &&
      !ownMoneyLine(description, bookkeeper.owner),
  );
  // An open invoice too: some clients pay before they are billed.
  const matched = new Set(match.matched.map(({ invoiceId }) => invoiceId));
  const unpaid = open.filter(({ id }) => !matched.has(id));
  return {
    ...(await withUnbilledWork(bookkeeper, match, clientsIn, byHand, unpaid, booked, history)),
    owed,
    lines,
    payouts: all.length - credits.length,
  };
}

async function paidInvoices({ server, business }: Bookkeeper, since: string): Promise<MatchInvoice[]> {
  const { data } = await server
    .from('invoices')
    .select('id, invoice_number, client_id, total_amount, before_payment, paid_at')
    .match({ user_id: business.id, type: 'invoice' })
    .in('status', ['paid', 'refunded', 'disputed'])
    .gte('paid_at', since)
    .order('paid_at')
    .throwOnError();
  return data.map((invoice) => ({
    ...paidAmountsOf(invoice),
    id: invoice.id,
    number: invoice.invoice_number,
    date: businessDayOf(business, new Date(invoice.paid_at)),
    clientId: invoice.client_id,
    clientName: '',
  }));
}

export interface RecordedBefore {
  fingerprint: string;
  amount_cents: number;
  credited_on: string;
  invoice_ids: string[];
  client_id: string | null;
  is_advised: boolean;
}

/** What the business has recorded and answered before. */
async function historyOf({ server, business }: Bookkeeper, since: string) {
  const read = (table: string, columns: string) =>
    server.from(table).select(columns).eq('user_id', business.id);
  const [credits, payers, answers, refusals] = await Promise.all([
    read('statement_credits', 'fingerprint, amount_cents, credited_on, invoice_ids, client_id, is_advised')
      .gte('credited_on', since)
      .overrideTypes<RecordedBefore[], { merge: false }>()
      .throwOnError(),
    read('bank_payers', 'client_id, payer_key')
      .eq('provisional', false)
      .overrideTypes<{ client_id: string; payer_key: string }[], { merge: false }>()
      .throwOnError(),
    read(
      'statement_answers',
      'clientId:client_id, alias, receivedCents:received_cents, invoiceCents:invoice_cents, choice',
    )
      .overrideTypes<ShortRule[], { merge: false }>()
      .throwOnError(),
    read('statement_refusals', 'fingerprint, candidate_key')
      .overrideTypes<{ fingerprint: string; candidate_key: string }[], { merge: false }>()
      .throwOnError(),
  ]);
  const aliases: PayerAliases = {};
  for (const { client_id, payer_key } of payers.data) (aliases[client_id] ??= []).push(payer_key);
  const refused: Record<string, string[]> = {};
  for (const { fingerprint, candidate_key } of refusals.data)
    (refused[fingerprint] ??= []).push(candidate_key);
  return { recorded: credits.data, payers: aliases, shortRules: answers.data, refused };
}

/** The credits that the bank feed has recorded already. Each of its lines is one of them. */
function inFeed(credits: StatementCredit[], lines: SettledLine[]): string[] {
  const left = new Set(credits);
  return lines.flatMap((line) => {
    const alike = [...left].filter((credit) => isSameDeposit(credit, line));
    const found = alike.find(({ description }) => description === line.description) ?? alike[0];
    if (!found) return [];
    left.delete(found);
    return [found.fingerprint];
  });
}
