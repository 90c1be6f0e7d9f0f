import { invoiceTextAmount } from '../invoices/amountAsked.ts';
import { isRecord } from '../isRecord.ts';
import { toCents } from '../money.ts';
import type { Payable } from './types.ts';

// How a bank payment may settle an invoice, judged by the invoice's row.

/** Columns of an `invoices` row. Amounts can be strings. */
export interface InvoiceAmounts {
  /** What the client pays online, with a card fee that is passed on. */
  total_amount?: unknown;
  /** What the owner gets after card fees. */
  net_amount?: unknown;
  fees_passed?: boolean | null;
  items?: unknown;
  gst_amount?: unknown;
  secondary_tax_amount?: unknown;
}

export interface TotalsAroundPayment {
  total_amount: number | null;
  /** `total_amount` is from before the payment. `received_cents` is what arrived, if the client paid too little. */
  before_payment: { total_amount?: number; received_cents?: number } | null;
}

interface InvoiceTerms extends InvoiceAmounts {
  gst_free?: boolean | null;
  seasonal_plan_id?: string | null;
  /** When an online payment began. */
  processing_at?: string | null;
}

const PROCESSING_MS = 3_600_000;
/** Rounding each line can change the sum by this much. */
const ROUNDING_CENTS = 2;

/** A line with one of these keys bills by quantity or unit. */
const UNIT_LINE_KEYS = [
  'quantity',
  'unit_price',
  'unit',
  'support_code',
  'unit_duration',
  'prepaid_visits',
  'price_per_visit',
];

function textOf(value: unknown): string {
  if (value === null || value === undefined) return '';
  return typeof value === 'string' ? value.trim() : JSON.stringify(value);
}

const isAmount = (value: unknown) => /^-?\d+(\.\d+)?$/.test(textOf(value));
const isNear = (a: number, b: number) => Math.abs(a - b) <= ROUNDING_CENTS;

export function taxCents(row: InvoiceAmounts): number {
  return toCents(row.gst_amount) + toCents(row.secondary_tax_amount);
}

const priceCents = (items: unknown[]) =>
  toCents(
    items.reduce<number>(
      (sum, item) => sum + (isRecord(item) && isAmount(item.price) ? Number(item.price) : 0),
      0,
    ),
  );

/** Whether the prices add up to `cents`, without tax on top. */
export const pricesAddUpTo = (items: unknown[], cents: number): boolean => isNear(priceCents(items), cents);

const addsUpTo = (items: unknown[], tax: number, cents: number) =>
  pricesAddUpTo(items, cents) || (tax > 0 && isNear(priceCents(items) + tax, cents));

/** What the invoice asks for without a card fee that is passed on. */
export function faceCentsOf(row: InvoiceAmounts): number {
  const total = toCents(row.total_amount);
  const net = toCents(row.net_amount);
  // If `fees_passed` is missing, we compare the invoice's items with its amounts. If the items add up to the smaller
  // `net_amount`, a card fee was probably passed on.
  const seemsPassed = () =>
    Array.isArray(row.items) && net > 0 && net < total && addsUpTo(row.items, taxCents(row), net);
  return toCents(invoiceTextAmount({ ...row, fees_passed: row.fees_passed ?? seemsPassed() }, true));
}

/** Whether a discount line can lower the total to what was received. */
export function discountableForShort(row: InvoiceTerms, now = Date.now()): boolean {
  if (row.seasonal_plan_id) return false;
  if (row.processing_at && now - Date.parse(row.processing_at) <= PROCESSING_MS) return false;
  const { items } = row;
  const isPlain = (item: unknown) =>
    isRecord(item) &&
    ['', '0', '1'].includes(textOf(item.prepaid_visits)) &&
    (textOf(item.price) === '' || isAmount(item.price));
  if (!Array.isArray(items) || !items.length || !items.every(isPlain)) return false;
  const faceCents = faceCentsOf(row);
  return faceCents > 0 && addsUpTo(items, row.gst_free ? 0 : taxCents(row), faceCents);
}

/** The most prepaid visits that one line of an invoice sells. */
export function prepaidVisitsOf(items: unknown): number {
  if (!Array.isArray(items)) return 0;
  const counts = items.map((item) => (isRecord(item) ? Number(item.prepaid_visits) : 0));
  return Math.max(0, ...counts.filter(Number.isSafeInteger));
}

/** `isTaxed`: the caller knows already that the invoice has tax. */
export const carriesTax = (row: InvoiceAmounts, isTaxed: boolean): boolean =>
  isTaxed || toCents(row.gst_amount) > 0 || toCents(row.secondary_tax_amount) > 0;

/** Whether a line bills by quantity or unit. The bank feed then adds no tip. */
export const hasUnitLines = (items: unknown): boolean => hasAny(items, UNIT_LINE_KEYS);

const hasAny = (items: unknown, keys: string[]): boolean =>
  Array.isArray(items) &&
  items.some((item) => isRecord(item) && keys.some((key) => textOf(item[key]) !== ''));

/** Whether a tip can be added as a line. Disability schemes, which pay by support code, pay no tips. */
export const takesTip = (row: InvoiceTerms): boolean =>
  discountableForShort(row) && !hasAny(row.items, ['support_code']);

/**
 * `cents` is the invoice's total from before the payment. It includes a passed-on card fee, as some clients transfer
 * that too. The present `total_amount` may lack this fee: booking a payment by hand takes it off.
 */
export const askedAmountsOf = ({ total_amount, before_payment }: TotalsAroundPayment): Payable => ({
  cents: toCents(before_payment?.total_amount ?? total_amount),
  faceCents: toCents(total_amount),
  receivedCents: before_payment?.received_cents,
});
