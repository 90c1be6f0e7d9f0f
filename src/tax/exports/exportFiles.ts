/*
 * Turns clients and invoices that have already been read into CSV text with fixed English titles.
 * Each function maps a record to cells in the order of its header, and `fileOf` joins them. For an
 * invoice, the gross amount is settled first, then `receivedOf` takes the fee and refunds off it,
 * while the tax columns are worked out separately from the same gross amount.
 */
import { fieldsOf } from '@/core/json';
import { compareTexts } from '@/core/compareTexts';
import { readStoredAmount, round2Money, twoDecimals } from '@/core/money';
import { quotedCell } from '@/core/spreadsheet';
import { isOneOf, PAID_INVOICE_STATUSES } from '@/core/states';
import { getTaxConfig } from '@/i18n/tax';
import { dayCell } from '../csv';
import { provincialTaxName, uncoveredFullRefund } from '../summaries';
import { sumOf } from '../../../supabase/functions/_shared/hours/sections';
import { amountOf } from '../../../supabase/functions/_shared/invoices/amountAsked';
import { compareNames } from '../../../supabase/functions/_shared/names';
import { calculateTaxAmounts } from '../../../supabase/functions/_shared/taxSplit';
import type { ExportedClient, ExportedInvoice } from './exportData';

// The column titles aren't translated, as other programs import these files.

export function clientsCsv(clients: readonly ExportedClient[]): string {
  // Sorts a copy, as `sort` changes its array in place and the input is readonly. The id settles
  // equal names, so the same clients always come out in the same order.
  const sorted = [...clients].sort((a, b) => compareNames(a.name, b.name) || compareTexts(a.id, b.id));
  return fileOf(
    'ID,Name,Address,Phone,Email,Notes,Date Added',
    sorted.map(({ id, name, address_text, phone, email, notes, created_at }) => [
      ...[id, name, address_text, phone, email, notes].map(quotedCell),
      dayCell(created_at),
    ]),
  );
}

interface TaxTerms {
  is_gst_registered: boolean | null;
  country: string | null;
  custom_tax_rate: number | null;
}

export function invoicesCsv(
  invoices: readonly ExportedInvoice[],
  { is_gst_registered, country, custom_tax_rate }: TaxTerms,
): string {
  const { taxLabel, taxRate } = getTaxConfig(country, custom_tax_rate);
  const tax = taxLabel || 'Tax';
  // Each invoice is wrapped because `provincialTaxName` expects records that hold an invoice. The
  // result decides on the last column for the header and all rows together.
  const provincial = provincialTaxName(invoices.map((invoice) => ({ invoice })));
  const header =
    `Invoice #,Date Issued,Due Date,Client Name,Description,Status,Gross (Inc ${tax}),${tax} Portion,` +
    `Net (Ex ${tax}),Stripe Fee,Net Received,Payment Method,Stripe Ref` +
    (provincial === null ? '' : `,${quotedCell(provincial)}`);

  const lines = invoices.map((invoice) => {
    const gross = amountOf(invoice);
    const { fee, received } = receivedOf(invoice, gross);
    // `??` keeps a stored tax of 0; the tax is calculated only when none is stored. A null
    // registration counts as not registered.
    const mainTax = invoice.gst_amount ?? calculateTaxAmounts(gross, true, !!is_gst_registered, taxRate).gst;
    const provincialTax = readStoredAmount(invoice.secondary_tax_amount);
    const paymentId = invoice.stripe_payment_intent_id;
    return [
      quotedCell(invoice.invoice_number),
      dayCell(invoice.issue_date ?? invoice.created_at),
      dayCell(invoice.due_date),
      quotedCell(invoice.client?.name || 'Unknown Client'),
      quotedCell(describe(invoice.items)),
      quotedCell(invoice.status.toUpperCase() || 'SENT'),
      ...[gross, mainTax, gross - mainTax - provincialTax, fee, received].map(twoDecimals),
      quotedCell(paymentId ? 'STRIPE' : 'MANUAL'),
      quotedCell(paymentId),
      ...(provincial === null ? [] : [twoDecimals(provincialTax)]),
    ];
  });
  return fileOf(header, lines);
}

/** What the business has received so far, as in the tax report. The fee of an unpaid invoice is only an estimate. */
function receivedOf(invoice: ExportedInvoice, gross: number): { fee: number; received: number } {
  const { status, total_amount, stripe_fee, invoice_refunds: refunds } = invoice;
  // An invoice outside the paid statuses shows zeros, even if it has a stored fee.
  if (!isOneOf(PAID_INVOICE_STATUSES, status)) return { fee: 0, received: 0 };
  // Pending or failed refunds have moved no money, so they reduce neither the fee nor the amount
  // received.
  const made = refunds.filter((refund) => refund.status === 'succeeded');
  // A fee of 2 with 0.50 given back leaves 1.50. With 30 refunded of 110, the business has
  // received 110 - 1.50 - 30 = 78.50.
  const fee = round2Money(readStoredAmount(stripe_fee) - sumOf(made, ({ fee_reversal }) => fee_reversal));
  // A refunded invoice may have no refund record for some or all of its total. That remainder
  // still has to come off, or the money would appear as received.
  const unrecorded = status === 'refunded' ? uncoveredFullRefund(total_amount, refunds) : 0;
  const refunded = sumOf(made, ({ amount }) => amount) + unrecorded;
  return { fee, received: round2Money(gross - fee - refunded) };
}

/** "Mowing + Hedging" */
function describe(items: ExportedInvoice['items']): string {
  const descriptions = Array.isArray(items) ? items.map((item) => fieldsOf(item).description) : [];
  // Blank or non-text descriptions become an empty array, which `flatMap` drops, so no stray " + "
  // appears. Items that aren't an array give an empty text.
  return descriptions.flatMap((text) => (typeof text === 'string' && text.trim()) || []).join(' + ');
}

/**
 * Each line ends in a newline, the last one too. Without rows, the file is the header alone.
 */
const fileOf = (header: string, lines: string[][]): string =>
  [header, ...lines.map((cells) => cells.join())].map((line) => `${line}\n`).join('');
