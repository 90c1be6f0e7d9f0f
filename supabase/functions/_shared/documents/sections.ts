/*
 * Builds the headed paragraphs below a document's total from the invoice, its client and the
 * business. `sectionsOf` sets the order of the headings and drops each section that ends up with
 * no paragraphs, so the helpers return an empty list where there is nothing to say. Optional texts
 * are written as `condition && text` inside lists that go through `present`.
 */
import { type Country, normalizeBusinessCountry } from '../country.ts';
import { invoiceTextAmount } from '../invoices/amountAsked.ts';
import { getInvoicingCapability, transferDetails } from '../invoices/capability.ts';
import { howToPayLines, howToPayTextLines } from '../invoices/instructions.ts';
import { seasonalQuoteTerms } from '../invoices/seasonTerms.ts';
import { fromCents } from '../money.ts';
import { withFullStop } from '../sentences.ts';
import type { DocumentRecords } from './records.ts';
import type { Section } from './wire.ts';
import { present, trimmed, type Formatters } from './formatters.ts';

/**
 * Typed by `Country`, so a country added there doesn't compile until it has a label here.
 */
const BRANCH_LABELS: Record<Country, string> = {
  AU: 'BSB',
  GB: 'Sort code',
  US: 'Routing number',
  NZ: 'Branch',
  CA: 'Branch',
};

/** What stands below the total. */
export function sectionsOf(records: DocumentRecords, words: Formatters, asksForPayment: boolean): Section[] {
  const { invoice, client } = records;
  const isQuote = invoice.type === 'quote';
  // The client's standing comment goes on invoices only. If it equals the invoice's own note, the
  // `Set` below prints the text once.
  const notes = present([trimmed(invoice.invoice_note), !isQuote && trimmed(client?.invoice_comment)]);
  return [
    { heading: 'The season', paragraphs: seasonOf(invoice.quote_meta, words) },
    { heading: 'Note', paragraphs: [...new Set(notes)] },
    { heading: 'Terms', paragraphs: present([trimmed(Object(invoice.quote_meta).terms_text)]) },
    { heading: 'How to pay', paragraphs: asksForPayment ? waysToPay(records, words) : [] },
  ].filter(({ paragraphs }) => paragraphs.length);
}

function seasonOf(meta: unknown, { money, day, time }: Formatters): string[] {
  const terms = seasonalQuoteTerms(meta);
  if (!terms) return [];
  const { total_visits: visits, total_payments: bills, monthly_amount_cents: monthly } = terms;
  // The last bill takes what the equal bills leave over. A season of 100000 cents in 12 bills of
  // 8334 leaves 100000 - 8334 × 11 = 8326. With one bill nothing is subtracted, so this is the
  // whole total, which is why the single-bill text uses it.
  const last = terms.season_total_cents - monthly * (bills - 1);
  const firstBill = day(terms.next_billing_date);
  return present([
    `${visits === 1 ? '1 visit' : `${visits} visits (${terms.frequency.toLowerCase()})`} from ${day(terms.start_date)}` +
      (terms.end_date ? ` until ${day(terms.end_date)}.` : '.'),
    terms.start_time && withFullStop(`The first visit begins at about ${time(terms.start_time)}`, '.'),
    bills === 1
      ? `One bill of ${money(fromCents(last))}, on ${firstBill}.`
      : `${bills} monthly bills of ${money(fromCents(monthly))}, the first on ${firstBill}.`,
    bills > 1 && last !== monthly && `The last bill is only ${money(fromCents(last))}.`,
  ]);
}

/** The ways to pay, except online: the document has a button for that. */
function waysToPay({ invoice, business, client }: DocumentRecords, { money }: Formatters): string[] {
  const country = normalizeBusinessCountry(business.country);
  // A PayID counts apart from the account: without an account, the bank's name, branch and number
  // are left out, but the PayID and the reference can still stand.
  const { hasAccount, payId } = transferDetails(business);
  const transfer = present([
    'Bank account',
    hasAccount && trimmed(business.bank_name),
    hasAccount &&
      trimmed(business.bank_bsb) &&
      `${country ? BRANCH_LABELS[country] : 'Branch'}: ${trimmed(business.bank_bsb)}`,
    hasAccount && `Account number: ${trimmed(business.bank_account)}`,
    payId && `PayID: ${payId}`,
    invoice.invoice_number !== null && `Reference: INV-${invoice.invoice_number}`,
  ]);
  const instructed = howToPayLines(business.payment_instructions, {
    businessName: business.business_name,
    preferred: client?.usual_payment_method,
  });
  const { bank, stripe } = getInvoicingCapability(business);
  // The transfer's lines are joined into one paragraph, so they stay together as one way to pay.
  const ways = present([
    ...(business.country === 'US'
      ? howToPayTextLines(instructed, invoice.invoice_number, stripe || bank)
      : []),
    bank && transfer.join('\n'),
  ]);
  const [online, otherwise] = [invoiceTextAmount(invoice, false), invoiceTextAmount(invoice, true)];
  // The sentence about the fee needs an online payment, at least one other way listed below it,
  // and a lower amount for that way. With 103.05 online and 100 otherwise it appears; with equal
  // amounts it doesn't.
  const isFeeAvoidable = stripe && ways.length > 0 && otherwise < online;
  return present([
    isFeeAvoidable &&
      `You pay ${money(online)} online, as that has a processing fee. In any other way you pay ${money(otherwise)}.`,
    ...ways,
  ]);
}
