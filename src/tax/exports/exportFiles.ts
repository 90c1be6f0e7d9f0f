import { fieldsOf } from '@/core/json';
import { compareTexts } from '@/core/compareTexts';
import { readStoredAmount, twoDecimals } from '@/core/money';
import { quotedCell } from '@/core/spreadsheet';
import { getTaxConfig } from '@/i18n/tax';
import { dayCell } from '../csv';
import { provincialTaxName } from '../summaries';
import { amountOf } from '../../../supabase/functions/_shared/invoices/amountAsked';
import { compareNames } from '../../../supabase/functions/_shared/names';
import { calculateTaxAmounts } from '../../../supabase/functions/_shared/taxSplit';
import type { ExportedClient, ExportedInvoice } from './exportData';

// The column titles aren't translated, as other programs import these files.

export function clientsCsv(clients: readonly ExportedClient[]): string {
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
  const provincial = provincialTaxName(invoices.map((invoice) => ({ invoice })));
  const header =
    `Invoice #,Date Issued,Due Date,Client Name,Description,Status,Gross (Inc ${tax}),${tax} Portion,` +
    `Net (Ex ${tax}),Stripe Fee,Net Received,Payment Method,Stripe Ref` +
    (provincial === null ? '' : `,${quotedCell(provincial)}`);

  const lines = invoices.map((invoice) => {
    const gross = amountOf(invoice);
    // On an unpaid invoice whose client bears the card fee, `gross` leaves the fee out and is less than `total_amount`.
    // So there is no fee to deduct.
    const fee = gross < readStoredAmount(invoice.total_amount) ? 0 : readStoredAmount(invoice.stripe_fee);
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
      ...[gross, mainTax, gross - mainTax - provincialTax, fee, gross - fee].map(twoDecimals),
      quotedCell(paymentId ? 'STRIPE' : 'MANUAL'),
      quotedCell(paymentId),
      ...(provincial === null ? [] : [twoDecimals(provincialTax)]),
    ];
  });
  return fileOf(header, lines);
}

/** "Mowing + Hedging" */
function describe(items: ExportedInvoice['items']): string {
  const descriptions = Array.isArray(items) ? items.map((item) => fieldsOf(item).description) : [];
  return descriptions.flatMap((text) => (typeof text === 'string' && text.trim()) || []).join(' + ');
}

const fileOf = (header: string, lines: string[][]): string =>
  [header, ...lines.map((cells) => cells.join())].map((line) => `${line}\n`).join('');
