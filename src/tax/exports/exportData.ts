/*
 * Reads what the CSV exports need from the backend: a business's clients, its invoices with client
 * names and refunds, and its name and tax terms. The two lists are read page by page, and both
 * queries end their sort with the id, so that rows with equal dates keep a fixed order from one
 * page to the next. The row types are derived from these reads.
 */
import { getClient } from '@/core/backend/state';
import { compareTexts } from '@/core/compareTexts';
import { dataOf } from '@/core/net';
import { readAllPages } from '@/core/readAllPages';

/**
 * The filter on `archived` keeps null as well as false; a test for equality with false would drop
 * the nulls.
 */
export const fetchClientsToExport = (businessId: string) =>
  readAllPages(
    () =>
      getClient()
        .from('clients')
        .select('id, name, address_text, phone, email, notes, created_at')
        .eq('user_id', businessId)
        .not('archived', 'is', true)
        .order('id'),
    { ms: 15_000 },
  );

/** Null when it can't be found. */
export const fetchNameAndTaxTerms = (businessId: string) =>
  dataOf(
    getClient()
      .from('profiles')
      .select('is_gst_registered, business_name, country, custom_tax_rate')
      .eq('id', businessId)
      .maybeSingle(),
    15_000,
  );

/** Without quotes and void invoices. The newest comes first. */
export const fetchInvoicesToExport = (businessId: string) =>
  readAllPages(
    () =>
      getClient()
        .from('invoices')
        .select(
          `id, invoice_number, issue_date, created_at, due_date, total_amount, gst_amount, secondary_tax_amount,
          secondary_tax_label, stripe_fee, net_amount, fees_passed, stripe_payment_intent_id, status, items,
          client:clients(name), invoice_refunds(amount, fee_reversal, status)`,
        )
        .eq('user_id', businessId)
        .neq('status', 'void')
        .neq('type', 'quote')
        .order('created_at', { ascending: false })
        .order('id', { ascending: false }),
    { ms: 20_000, compare: (a, b) => compareTexts(b.created_at, a.created_at) },
  );

/**
 * Unwraps the promise and the array of a read, so a column added to or removed from a `select`
 * changes the row type with it.
 */
type RowOf<Read extends (businessId: string) => Promise<unknown[]>> = Awaited<ReturnType<Read>>[number];
export type ExportedClient = RowOf<typeof fetchClientsToExport>;
export type ExportedInvoice = RowOf<typeof fetchInvoicesToExport>;
