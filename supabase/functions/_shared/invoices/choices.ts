import { type ContractForPrice, hasAgreedPrice, type PricedVisit } from '../contracts/agreedPrice.ts';
import { resolvePassFees } from '../fees/surcharge.ts';
import { toCents } from '../money.ts';
import { allowsTaxFree, getTaxConfig } from '../tax.ts';

/** The columns of a saved document that tell what a member chose. */
export interface SavedMoney {
  type?: string | null;
  status?: string | null;
  last_sent_at?: string | null;
  items?: unknown;
  gst_free?: boolean | null;
  /** Null means the client's `gst_free`. */
  chosen_gst_free?: boolean | null;
  gst_amount?: number | null;
  secondary_tax_amount?: number | null;
  total_amount?: number | null;
  net_amount?: number | null;
  stripe_fee?: number | null;
  fees_passed?: boolean | null;
}

export const isUnsentInvoiceDraft = (saved: SavedMoney | null | undefined): boolean =>
  saved?.type === 'invoice' && saved.status === 'draft' && !saved.last_sent_at;

export interface QuotedVisit {
  /** What was chosen for the visit's quote. Null means the client's `gst_free`. */
  quoted_gst_free?: boolean | null;
}

/**
 * What a member chose for a document stays. All else, such as tax rates, follows the visit, the client and the
 * business.
 */
export function choicesOf(
  saved: SavedMoney | null | undefined,
  client: { gst_free?: boolean | null } | null | undefined,
  country: string | null | undefined,
  visit?: QuotedVisit,
) {
  const { taxInclusiveDefault } = getTaxConfig(country);
  // An unsent draft without a card fee was saved while the business took no cards. So nobody has chosen yet who pays
  // the fee.
  const hadNoFee = isUnsentInvoiceDraft(saved) && !saved?.fees_passed && !saved?.stripe_fee;
  const chosenFree = saved ? saved.chosen_gst_free : visit?.quoted_gst_free;
  return {
    isTaxInclusive: (saved && inferSavedTaxInclusive(saved)) ?? taxInclusiveDefault,
    gstFree: allowsTaxFree(country) && !!(chosenFree ?? client?.gst_free ?? saved?.gst_free),
    /** If null, the visit, the client or the business decides who pays the card fee. */
    passFees: (saved?.type === 'quote' || hadNoFee ? null : saved?.fees_passed) ?? null,
  };
}

interface VisitToBill extends PricedVisit, QuotedVisit {
  pass_fees_to_client?: boolean | null;
}

interface Payer {
  gst_free?: boolean | null;
  pass_fees?: boolean | null;
  /** Selected with `CONTRACTS_FOR_PRICE`. */
  contracts?: readonly ContractForPrice[] | null;
}

/** How a visit's invoice treats tax, and whether the client pays the card fee. `saved` is the visit's draft, if any. */
export function visitTerms(
  visit: VisitToBill,
  saved: SavedMoney | null | undefined,
  client: Payer | null | undefined,
  { country, default_pass_fees }: { country?: string | null; default_pass_fees: boolean | null },
) {
  const { passFees, ...choices } = choicesOf(saved, client, country, visit);
  return {
    ...choices,
    passFees: resolvePassFees({
      country,
      isPriceAgreed: hasAgreedPrice(visit, client?.contracts),
      invoiceOverride: passFees,
      jobOverride: visit.pass_fees_to_client,
      clientPref: client?.pass_fees,
      businessDefault: default_pass_fees,
    }),
  };
}

/** Whether a saved invoice's prices included tax, which no column says. Null when its figures don't tell. */
export function inferSavedTaxInclusive(row: SavedMoney): boolean | null {
  if (!Array.isArray(row.items)) return null;
  const itemCents = row.items.reduce<number>((sum, item) => sum + toCents(item?.price), 0);
  const taxCents = toCents(row.gst_amount) + toCents(row.secondary_tax_amount);
  if (itemCents <= 0 || taxCents <= 0) return null;
  // A fee that the client pays is part of `total_amount`.
  const totalCents = toCents(row.fees_passed ? row.net_amount : row.total_amount);
  if (Math.abs(itemCents - totalCents) <= 1) return true;
  return Math.abs(itemCents + taxCents - totalCents) <= 1 ? false : null;
}
