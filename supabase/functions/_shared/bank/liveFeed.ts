import { canSettle } from './feedMatch.ts';
import {
  amountsOf,
  clientNameOf,
  type FeedState,
  isOpen,
  hasPaidInvoice,
  firstPayableDay,
  payersOf,
  type StoredInvoice,
  type StoredLine,
} from './feedState.ts';
import type { BankContext } from './importBanks.ts';
import { carriesTax, discountableForShort, hasUnitLines, prepaidVisitsOf } from './invoiceFacts.ts';
import { learnablePayer } from './payerKeys.ts';
import type { LiveFeed, LiveFeedInvoice, LiveFeedTransaction } from './types.ts';

export function liveFeedOf(banks: BankContext, state: FeedState): LiveFeed {
  const named = new Set(state.lines.flatMap(({ invoice_ids }) => invoice_ids));
  const invoices = [...state.invoices.values()].filter((invoice) => isOpen(invoice) || named.has(invoice.id));
  const settles = canSettle(state);
  const unseen = state.lines.filter(({ match_action, seen }) => match_action === 'auto_confirmed' && !seen);
  return {
    transactions: state.lines.map((line) => transactionOf(banks, state, line)),
    invoices: Object.fromEntries(
      invoices.map((invoice) => [invoice.id, feedInvoiceOf(banks, invoice, state.currency)]),
    ),
    openInvoiceIds: invoices.filter(isOpen).map(({ id }) => id),
    autoSettle: settles,
    canSettle: settles,
    autoUnseen: unseen.length,
  };
}

function transactionOf(banks: BankContext, state: FeedState, line: StoredLine): LiveFeedTransaction {
  const paid = line.invoice_ids.map((id) => state.invoices.get(id));
  const payers = payersOf(state, line.description);
  return {
    id: line.id,
    description: line.description,
    amountCents: line.amount_cents,
    currency: line.currency,
    date: line.posted_on ?? '',
    status: line.status,
    action: line.match_action,
    reason: line.match_reason,
    invoiceIds: line.invoice_ids,
    differenceKind: line.difference_kind,
    differenceCents: line.difference_cents,
    matchedAt: line.matched_at,
    historic: line.historic,
    undoable:
      hasPaidInvoice(line) &&
      paid.every((invoice) => invoice?.status === 'paid' && prepaidVisitsOf(invoice.items) === 0),
    canRemember: !payers.length && learnablePayer(line.description, state.owner, banks.country) !== null,
    payerClients: payers.map(({ client_id, client }) => ({ id: client_id, name: client.name })),
    rejectedInvoiceIds: line.rejected_invoice_ids,
  };
}

function feedInvoiceOf(banks: BankContext, invoice: StoredInvoice, currency: string): LiveFeedInvoice {
  const { cents, faceCents } = amountsOf(invoice);
  return {
    id: invoice.id,
    clientId: invoice.client_id,
    clientName: clientNameOf(invoice),
    number: invoice.invoice_number,
    amountCents: cents,
    faceCents,
    currency,
    status: invoice.status,
    issuedDate: invoice.issue_date,
    createdDate: firstPayableDay(banks, invoice),
    discountable: discountableForShort(invoice),
    taxed: carriesTax(invoice, false),
    unitLines: hasUnitLines(invoice.items),
  };
}
