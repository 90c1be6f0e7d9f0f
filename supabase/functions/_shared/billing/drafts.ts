import { businessDayOf, daysAfter } from '../businessDay.ts';
import type { Server } from '../clients.ts';
import type { ContractForPrice } from '../contracts/agreedPrice.ts';
import type { Row } from '../database.ts';
import type { Business, Client } from '../documents/records.ts';
import { choicesOf, type QuotedVisit, type SavedMoney, visitTerms } from '../invoices/choices.ts';
import { SEASON_DUE_DAYS, VISIT_DUE_DAYS } from '../invoices/dueDays.ts';
import { computeWizardFinancials, itemAndMoneyColumns, snapshotColumns } from '../invoices/financials.ts';
import {
  type DraftedVisit,
  itemsToSend,
  type StoredInvoiceItem,
  toEngineItems,
} from '../invoices/invoiceItems.ts';
import { fromCents, round2Money } from '../money.ts';

// The invoices that the server makes by itself, with the same defaults as in the app.

export interface BilledClient extends Client {
  /** Only set if the query selects the contracts too, with `CONTRACTS_FOR_PRICE`. */
  contracts?: ContractForPrice[];
}

/** A client's saved card or bank account that isn't paused. */
export interface Authority {
  client_id: string;
  brand: string | null;
  max_amount_cents: number | null;
}

export interface Parties {
  business: Business;
  client: BilledClient | null;
  authority?: Authority;
}

export interface BilledVisit extends DraftedVisit, QuotedVisit {
  id: string;
  updated_at: string;
  worked_on: string | null;
  pass_fees_to_client: boolean | null;
  client: BilledClient | null;
  /** An invoice that was saved, but never sent. */
  invoice: (SavedMoney & { id: string }) | null;
}

export async function usableAuthorities(
  server: Server,
  of: { merchant_id: string; client_id?: string },
): Promise<Map<string, Authority>> {
  const { data } = await server
    .from('payment_authorities')
    .select('client_id, brand, max_amount_cents')
    .match({ ...of, autopay_state: 'on' })
    .throwOnError();
  return new Map(data.map((authority) => [authority.client_id, authority]));
}

/** The visit's invoice as it would be sent today. If nothing has changed, a saved draft only gets new dates. */
export function visitDraft(visit: BilledVisit, parties: Parties) {
  const { business, client } = parties;
  const { invoice: saved } = visit;
  const billed = itemsToSend(visit, saved?.items);
  const items = toEngineItems(billed);
  const draft = {
    ...draftOf(parties, items, { ...visitTerms(visit, saved, client, business), dueDays: VISIT_DUE_DAYS }),
    service_date: visit.worked_on,
  };
  // The visit's new price. If the draft keeps its saved items, the visit keeps its price too.
  const price = round2Money(items.reduce((sum, { price }) => sum + price, 0));
  if (!saved) return { ...draft, price };
  const { issue_date, due_date, service_date } = draft;
  const isAsSaved =
    billed === saved.items &&
    (['gst_amount', 'secondary_tax_amount', 'fees_passed'] as const).every(
      (column) => (draft[column] || 0) === (saved[column] || 0),
    );
  return {
    ...(isAsSaved ? { ...saved, issue_date, due_date, service_date } : { ...draft, id: saved.id }),
    price: billed === saved.items ? visit.price : price,
  };
}

/** The season's next bill. The client has agreed to the amounts, so they include tax and fee. */
export function seasonDraft(season: Row<'seasonal_plans'>, parties: Parties) {
  const number = season.payments_made + 1;
  const isLast = number === season.total_payments;
  const left = season.season_total_cents - season.amount_billed_cents;
  const price = fromCents(isLast ? left : Math.min(season.monthly_amount_cents, left));
  const description = `${season.service_type}, bill ${number} of ${season.total_payments}`;
  return {
    ...draftOf(parties, [{ description, price }], {
      isTaxInclusive: true,
      passFees: false,
      dueDays: SEASON_DUE_DAYS,
    }),
    seasonal_plan_id: season.id,
    installment_number: number,
  };
}

/** An invoice for a payment that came without one. The client pays nothing more, so the amount includes tax. */
export const incomeDraft = (parties: Parties, item: StoredInvoiceItem, day: string) => ({
  ...draftOf(parties, [item], { isTaxInclusive: true, passFees: false, dueDays: VISIT_DUE_DAYS, day }),
  service_date: day,
});

interface Terms {
  isTaxInclusive: boolean;
  /** By default, the client's setting. */
  gstFree?: boolean;
  passFees: boolean;
  dueDays: number;
  /** By default, today. */
  day?: string;
}

function draftOf({ business, client, authority }: Parties, items: StoredInvoiceItem[], terms: Terms) {
  const { isTaxInclusive, passFees, dueDays, day: issue_date = businessDayOf(business) } = terms;
  const { gstFree = choicesOf(null, client, business.country).gstFree } = terms;
  const financials = computeWizardFinancials({
    items,
    profile: business,
    clientTaxRate: client?.custom_tax_rate,
    isTaxInclusive,
    gstFree,
    passFees,
    authorityBrand: authority?.brand,
    isQuote: false,
  });
  return {
    id: crypto.randomUUID(),
    user_id: business.id,
    client_id: client?.id ?? null,
    share_token: crypto.randomUUID().replaceAll('-', ''),
    issue_date,
    due_date: daysAfter(issue_date, dueDays),
    ...snapshotColumns(client),
    ...itemAndMoneyColumns({ items, financials, gstFree, isQuote: false }),
  };
}
