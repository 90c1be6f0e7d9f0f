import { toCents } from '../money.ts';
import { shortAllowed } from './differences.ts';
import { statementReferences } from './invoiceReferences.ts';
import { onlyOne } from './onlyOne.ts';
import { faceOf } from './payable.ts';
import { KEY_LENGTH, knownClients, MIN_KEY_LENGTH } from './payerKeys.ts';
import { normalizePayer } from './payerText.ts';
import type {
  MatchCandidate,
  MatchInvoice,
  PayerAliases,
  ShortChoice,
  ShortRule,
  StatementCredit,
} from './types.ts';

// Credits that are smaller than the invoice that they pay, as when a bank kept a fee or the client took a discount.

const PROPOSED = 3;

const isShortChoice = (value: unknown): value is ShortChoice => value === 'full' || value === 'discount';

export const shortEnough = (received: number, face: number): boolean =>
  received < face && shortAllowed(received, face);

const shortEligible = (
  credit: StatementCredit,
  invoices: MatchInvoice[],
  excluded: string[] = [],
): MatchInvoice[] =>
  invoices.filter(
    (invoice) =>
      invoice.selectable !== false &&
      invoice.clientId &&
      invoice.date &&
      invoice.date <= credit.date &&
      shortEnough(toCents(credit.amount), faceOf(invoice)) &&
      !excluded.includes(invoice.id),
  );

/**
 * The invoices that the credit may pay in part, the likeliest first, with what the owner chose for such a payment
 * before. `isFromText`: whether the text names an invoice's client.
 */
export function shortCandidates(
  credit: StatementCredit,
  openInvoices: MatchInvoice[],
  payerAliases: PayerAliases,
  shortRules: ShortRule[],
  isFromText: (invoice: MatchInvoice) => boolean,
  excluded: string[] = [],
): MatchCandidate[] {
  const { description } = credit;
  const eligible = shortEligible(credit, openInvoices, excluded);
  const numbers = statementReferences(description);
  const key = normalizePayer(description).slice(0, KEY_LENGTH);
  const known = knownClients(key, payerAliases);
  const isReferenced = ({ number }: MatchInvoice) => numbers.some((found) => found === number);
  const isKnown = ({ clientId }: MatchInvoice) => known.some((found) => found === clientId);

  const choiceFor = (invoice: MatchInvoice) =>
    shortRules
      .filter(
        (rule) =>
          key.length >= MIN_KEY_LENGTH &&
          rule.alias === key &&
          rule.clientId === invoice.clientId &&
          rule.receivedCents === toCents(credit.amount) &&
          rule.invoiceCents === faceOf(invoice),
      )
      .map(({ choice }) => choice)
      .find(isShortChoice);
  const rankOf = (invoice: MatchInvoice, choice?: ShortChoice) => {
    if (isReferenced(invoice)) return 4;
    if (choice) return 3;
    if (isKnown(invoice)) return 2;
    return isFromText(invoice) ? 1 : 0;
  };
  const ranked = eligible
    .map((invoice) => ({ invoice, choice: choiceFor(invoice) }))
    .map((found) => ({ ...found, rank: rankOf(found.invoice, found.choice) }))
    .filter(({ rank }) => rank > 0)
    .sort((a, b) => b.rank - a.rank || (orderOf(a.invoice) < orderOf(b.invoice) ? -1 : 1));

  /** Whether the credit can hardly be for another invoice. Only then is the owner's earlier choice ticked again. */
  const isSure = (invoice: MatchInvoice) =>
    !invoice.prepaidVisits &&
    (!numbers.length || isReferenced(invoice)) &&
    onlyOne(known) === invoice.clientId &&
    !openInvoices.some(
      (other) =>
        other !== invoice &&
        (isReferenced(other) || (other.clientId !== invoice.clientId && isFromText(other))),
    ) &&
    eligible.filter((other) => other.clientId === invoice.clientId && faceOf(other) === faceOf(invoice))
      .length === 1;
  const again = onlyOne(ranked.filter(({ choice }) => choice));

  return ranked.slice(0, PROPOSED).map((found) => {
    const { invoice, choice } = found;
    const discountable = invoice.discountable !== false;
    const remembered = choice === 'discount' && !discountable ? undefined : choice;
    const noteOf = () => {
      if (numbers.length && !isReferenced(invoice)) return 'short_reference_conflict';
      if (remembered) return 'short_remembered';
      if (isReferenced(invoice)) return 'short_reference';
      return isKnown(invoice) ? 'short_known' : 'short_name';
    };
    const { prepaidVisits = 0 } = invoice;
    return {
      invoiceIds: [invoice.id],
      note: noteOf(),
      short: {
        invoiceCents: faceOf(invoice),
        discountable,
        ...(remembered && { remembered }),
        ...(remembered && found === again && isSure(invoice) && { preselect: true }),
        ...(prepaidVisits >= 2 && { prepaidVisits }),
      },
    };
  });
}

const orderOf = ({ date, id }: MatchInvoice) => `${date} ${id}`;
