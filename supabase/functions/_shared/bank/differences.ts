import { isRecord } from '../isRecord.ts';
import { invoicesAddUpTo, faceOf } from './payable.ts';
import type { DifferenceKind, Payable } from './types.ts';

// When a payment can pay an invoice of another amount, or several invoices. Amounts are whole cents. The "face" of an
// invoice is its total without a passed-on card fee.

const DIFFERENCE_KINDS = ['bank_fee', 'discount', 'tip'] as const satisfies readonly DifferenceKind[];
/** The most invoices that a line of the bank feed can pay. */
export const MAX_SPLIT = 6;
/** Only this many of the largest invoices are searched for a split. */
const SPLIT_SEARCH_LIMIT = 20;
const TIP_CAP_PERCENT = 25;
const SUGGEST_SHORT_PERCENT = 20;
const BANK_FEE_BAND_MIN_CENTS = 500;
const BANK_FEE_BAND_PERCENT = 2;
const BANK_FEE_BAND_CAP_CENTS = 1000;
const BANK_FEE_BAND_MAX_PERCENT = 10;

const isCents = (value: number) => Number.isSafeInteger(value) && value > 0;

/** The explanations that the owner can choose from if a payment differs from its invoice. */
export function kindsFor(received: number, face: number): DifferenceKind[] {
  if (received <= 0 || face <= 0 || received === face) return [];
  if (received < face) return ['bank_fee', 'discount'];
  return overTipCap(received, face) ? [] : ['tip'];
}

export const overTipCap = (received: number, face: number): boolean =>
  received > face && face > 0 && (received - face) * 100 > face * TIP_CAP_PERCENT;

/**
 * Whether so little is missing that the bank may have kept it as a fee. A larger missing part may still come. The
 * database has the same limit.
 */
export const canBeBankFee = (received: number, face: number): boolean =>
  received < face && received * 100 >= face * (100 - SUGGEST_SHORT_PERCENT);

/** Whether the amounts differ, but are close enough to propose the invoice. */
export const suggestsDifference = (received: number, face: number): boolean =>
  canBeBankFee(received, face) || kindsFor(received, face).includes('tip');

/** Whether so little is missing that the bank must have kept it. */
export function inBankFeeBand(received: number, face: number): boolean {
  const gap = face - received;
  if (!isCents(received) || !isCents(face) || gap <= 0 || gap > BANK_FEE_BAND_CAP_CENTS) return false;
  if (gap * 100 > face * BANK_FEE_BAND_MAX_PERCENT) return false;
  return gap <= BANK_FEE_BAND_MIN_CENTS || gap * 100 <= face * BANK_FEE_BAND_PERCENT;
}

/** Whether enough was paid to count as payment in full: at least 40 %. */
export const shortAllowed = (paid: number, owed: number): boolean => paid > 0 && paid * 5 >= owed * 2;

/**
 * The fewest invoices, but at least 2, that add up to exactly the payment, the largest first. Amounts without card fees
 * are tried first, then those with them.
 */
export function exactSplit(received: number, invoices: (Payable & { id: string })[]): string[] | null {
  if (!isCents(received)) return null;
  const atFace = invoices.map((invoice) => ({ id: invoice.id, cents: faceOf(invoice) }));
  const hasFees = invoices.some(({ cents }, at) => cents !== atFace[at]!.cents);
  return smallestSplit(received, atFace) ?? (hasFees ? smallestSplit(received, invoices) : null);
}

/**
 * The invoices that add up to exactly this payment: all of them, or else the fewest. Pass the oldest first: of equal
 * invoices, the first is taken.
 */
export function paidTogether<Invoice extends Payable>(
  received: number,
  invoices: Invoice[],
): Invoice[] | null {
  if (invoices.length > 1 && invoicesAddUpTo(received, invoices)) return invoices;
  const keyOf = (at: number) => String(at).padStart(6, '0');
  const split = exactSplit(
    received,
    invoices.map(({ cents, faceCents }, at) => ({ id: keyOf(at), cents, faceCents })),
  );
  return split && invoices.filter((_invoice, at) => split.includes(keyOf(at)));
}

function smallestSplit(received: number, invoices: { id: string; cents: number }[]): string[] | null {
  const pool = invoices
    .filter(({ cents }) => isCents(cents) && cents < received)
    .sort((a, b) => b.cents - a.cents || (a.id < b.id ? -1 : 1))
    .slice(0, SPLIT_SEARCH_LIMIT);

  function search(from: number, missing: number, count: number): string[] | null {
    if (count === 0) return missing === 0 ? [] : null;
    for (const [offset, { id, cents }] of pool.slice(from).entries()) {
      // The following invoices are no larger.
      if (cents * count < missing) return null;
      const rest = cents <= missing && search(from + offset + 1, missing - cents, count - 1);
      if (rest) return [id, ...rest];
    }
    return null;
  }

  for (let count = 2; count <= MAX_SPLIT; count++) {
    const found = search(0, received, count);
    if (found) return found;
  }
  return null;
}

/** Why the difference can't be booked, or null. */
export function checkDifference(
  received: number,
  face: number,
  kind: DifferenceKind,
  cents: number,
): 'bank_feed_tip_over_cap' | 'bank_feed_difference_mismatch' | 'reconcile_amount_mismatch' | null {
  const gap = received - face;
  if (kind === 'tip' && overTipCap(received, face) && cents === gap) return 'bank_feed_tip_over_cap';
  if (!kindsFor(received, face).includes(kind) || Math.abs(gap) !== cents)
    return 'bank_feed_difference_mismatch';
  return kind !== 'tip' && !shortAllowed(received, face) ? 'reconcile_amount_mismatch' : null;
}

/** Why the payment can't be split over these invoices, or null. */
export function checkSplit(
  received: number,
  invoices: { clientId?: string | null; cents: number }[],
): 'reconcile_invalid_selection' | 'bank_feed_split_mismatch' | null {
  const clientId = invoices[0]?.clientId;
  if (invoices.length < 2 || invoices.length > MAX_SPLIT || !clientId) return 'reconcile_invalid_selection';
  if (invoices.some((invoice) => invoice.clientId !== clientId)) return 'reconcile_invalid_selection';
  const total = invoices.reduce((sum, { cents }) => sum + cents, 0);
  return total === received && invoices.every(({ cents }) => isCents(cents))
    ? null
    : 'bank_feed_split_mismatch';
}

export type ConfirmSelection =
  | { mode: 'exact'; invoiceId: string }
  | { mode: 'difference'; invoiceId: string; kind: DifferenceKind; cents: number }
  | { mode: 'split'; invoiceIds: string[] };

/** Which invoices the owner says a payment paid, from a request's body. Null when it is malformed. */
export function parseConfirmBody(body: unknown): ConfirmSelection | null {
  if (!isRecord(body)) return null;
  if ('invoice_ids' in body) {
    if ('invoice_id' in body || 'difference' in body || !Array.isArray(body.invoice_ids)) return null;
    const ids = body.invoice_ids.map(idOf);
    const invoiceIds = [...new Set(ids)].filter((id) => id !== null);
    const isSound = invoiceIds.length === ids.length && ids.length >= 2 && ids.length <= MAX_SPLIT;
    return isSound ? { mode: 'split', invoiceIds } : null;
  }
  const invoiceId = idOf(body.invoice_id);
  if (invoiceId === null) return null;
  const { difference } = body;
  if (difference === undefined || difference === null) return { mode: 'exact', invoiceId };
  if (!isRecord(difference)) return null;
  const kind = DIFFERENCE_KINDS.find((known) => known === difference.kind);
  const { cents } = difference;
  return kind && typeof cents === 'number' && isCents(cents)
    ? { mode: 'difference', invoiceId, kind, cents }
    : null;
}

const idOf = (value: unknown) =>
  typeof value === 'string' && value.length >= 1 && value.length <= 100 ? value.toLowerCase() : null;
