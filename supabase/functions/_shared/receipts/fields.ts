import { toCents } from '../money.ts';
import { getTaxConfig, splitTax } from '../tax.ts';

/** What a receipt says, as the expense form takes it. Fields that can't be read are missing. */
export interface ReceiptFields {
  vendor?: string;
  description?: string;
  amount?: number;
  date?: string;
  tax_included?: boolean;
  /** As printed. It may be less than the rate gives: a bill can hold goods and duties without tax. */
  tax_amount?: number;
  category?: string;
}

/** All of the app's expense categories. The app leaves out a category that the business's country doesn't have. */
export const CATEGORIES = (
  'supplies fuel_equipment vehicle equipment repairs contract_labor wages insurance phone software advertising ' +
  'professional bank_fees equipment_hire rent licences tip_fees uniforms travel meals training interest other'
).split(' ');

/** No receipt is longer, but an e-mail may be. */
const MOST_CHARACTERS = 50_000;

/**
 * "1,234.56", or "1.234,56". Only with both decimals: in a photo the point gets lost, and 110.00 would become 11000.
 * Money that was given back ("-5.00", "5.00-", "5.00 CR") doesn't count, nor does "1250.00 kg".
 */
const AMOUNT =
  /(?<![\d.,]|[-−][$£€]?)(?:(?:\d{1,3}(?:,\d{3}){1,2}|\d{1,7})\.|(?:\d{1,3}(?:\.\d{3}){1,2}|\d{1,7}),)\d\d(?![.,]?\d|\s*%|-| ?(?:CR|kgs?|lbs?|tonnes?|lit(?:re|er)s?|gal(?:lon)?s?|hours?|hrs?)\b)/gi;
const TOTAL = /\btotal\b|\bamount (?:due|paid|payable|charged)\b|\bbalance due\b|\byou paid\b/i;
const TAX = /\b(?:gst|vat|hst|tax(?:es)?)\b/i;
const TAX_INSIDE =
  /\binc(?:l|ludes|luding|luded)?\b\D{0,20}\b(?:gst|vat|hst|tax)\b|\b(?:gst|vat|hst|tax) inc/i;
const PART_OF_TOTAL =
  /\bsub-? ?total|\btotal (?:net |gross )?(?:weight|volume|quantity|qty|hours)\b|\b(?:gst|vat|hst|tax(?:es)?|savings?|saved|discount|refund(?:ed)?|exc|excl|excluding|rounding|points|tendered|change)\b/i;
/**
 * Words for discounts that fuel stations and supermarkets take off after a first total. A gift voucher is no discount:
 * it is a way to pay, like cash.
 */
const PRICE_CUT = /(?<!\bgift )\b(?:vouchers?|coupons?|dockets?|discounts?|rewards?)\b/i;
const AFTER_CUT =
  /\b(?:after|less) (?:[a-z]+ )?(?:vouchers?|coupons?|dockets?|discounts?|savings|rewards?)\b/i;
/** Only as a line of its own: receipts also say when the shop gives refunds. */
const REFUND =
  /^\W{0,9}(?:refund|credit note|adjustment note)(?: (?:receipt|confirmation|advice|notification|notice|processed|issued))?(?:[ #:no.]{1,6}[\w-]{0,20}\d)?\W{0,9}$/i;
/** "Total: $110.00 (includes $10.00 GST)" */
const TAX_ASIDE = /\((?=[^()]{0,40}\d[.,]\d\d)[^()]{0,40}\b(?:gst|vat|hst|tax)\b[^()]{0,40}\)/i;
const TAX_LINE =
  /^\W*(?:(?:total|inc[a-z]*|10%)\W+)*(?:gst|vat|hst|tax(?:es)?)\b(?!\W*(?:free|exempt|invoice))/i;
const PAYMENT = /\b(?:cash|eftpos|visa|mastercard|amex|card|deposit)\b/i;
const NO_PURCHASE = /^(?:purchase|shipping|delivery|postage|freight|surcharge|tip|aud|nzd|usd|gbp)\b/i;
const NO_NAME =
  /^\W*(?:(?:tax |sales |your )?(?:invoice|receipt|order)\b|thank|(?:hi|hello|dear|welcome|date|page|abn)\b|[a-z ]+:)/i;

/** A model may write "Vendor: unknown" instead of leaving the line out. */
const UNTOLD =
  /^[a-z ]{1,20}: (?:unknown|unclear|none|n\/?a|not (?:applicable|available|given|legible|provided|shown|specified|stated|visible))\W*$/i;

/** Reads the text that is printed on a receipt, or the labelled lines with which a model answers. */
export function receiptFieldsIn(text: string, country: string | null): ReceiptFields {
  const lines = text
    .slice(0, MOST_CHARACTERS)
    .split(/[\r\n\f]+/)
    .map((line) => line.replace(/[^\S\t]+/g, ' ').trim())
    .filter((line) => line && !UNTOLD.test(line));
  const labelled = (label: string) =>
    lines.find((line) => line.toLowerCase().startsWith(`${label}: `))?.slice(label.length + 2);

  const amount = lines.some((line) => REFUND.test(line)) ? undefined : totalIn(lines);
  const tax_amount = amount && taxIn(lines, amount, country);
  // A text without a figure may be a model's sentence on why it can't read the receipt.
  const names = /\d/.test(text) ? lines.flatMap((line) => line.split('\t')).filter(isName) : [];
  const vendor = labelled('vendor') ?? names[0];
  return {
    vendor,
    description: labelled('description') ?? purchases(lines).find((name) => name !== vendor),
    amount,
    date: dateIn(lines.filter(isLabelledDay), country) ?? dateIn(lines, country),
    tax_included:
      /^no\b/i.test(labelled('tax included') ?? '') || (!tax_amount && isUntaxed(lines))
        ? false
        : !!tax_amount || hasTax(lines) || undefined,
    tax_amount,
    category: CATEGORIES.find((key) => key === labelled('category')?.toLowerCase()),
  };
}

const amountsIn = (line: string) =>
  [...line.matchAll(AMOUNT)].map(([amount]) => Number(amount.replace(/\D/g, '')) / 100);

const isName = (cell: string) => /\p{L}{2}/u.test(cell) && !NO_NAME.test(cell) && !amountsIn(cell).length;
const isPurchase = (line: string) => !PART_OF_TOTAL.test(line) && !PAYMENT.test(line);

/** "2 x Blade set  88.00" is a "Blade set". */
const purchases = (lines: string[]) =>
  lines
    .filter((line) => amountsIn(line).length && isPurchase(line) && !TOTAL.test(line))
    .map((line) =>
      /\p{L}{3}[^\t]*/u
        .exec(line)?.[0]
        .split(AMOUNT)[0]!
        .replace(/[ $£€@]{1,9}$/, ''),
    )
    .filter((name) => name && !NO_PURCHASE.test(name));

/** "Total incl. GST" and "Total after discount" are the total, "Total GST" and "Total discount" aren't. */
const isPartOfTotal = (line: string) =>
  PART_OF_TOTAL.test(line.replace(TAX_ASIDE, '').replace(TAX_INSIDE, '').replace(AFTER_CUT, ''));

/**
 * In HTML mails the amount often stands on the line below its label. But "CASH 50.00" below "Total items 1" is only
 * what the buyer handed over.
 */
const amountsAt = (lines: string[], i: number) => {
  const amounts = amountsIn(lines[i]!);
  const below = lines[i + 1] ?? '';
  return amounts.length || isPartOfTotal(below) || /\bcash\b/i.test(below) ? amounts : amountsIn(below);
};

/** The largest total after discounts, as a paid invoice also says "Amount due 0.00". */
function totalIn(lines: string[]): number | undefined {
  const totals = lines.flatMap((line, at) =>
    TOTAL.test(line) && !isPartOfTotal(line) ? amountsAt(lines, at).map((amount) => ({ amount, at })) : [],
  );
  const wasCut = (first: (typeof totals)[number]) =>
    totals.some(({ amount, at }) => {
      const cut = lines.slice(first.at + 1, at).reduce((sum, line) => sum + priceCutIn(line), 0);
      return amount > 0 && cut > 0 && toCents(first.amount - cut) === toCents(amount);
    });
  const amounts = totals.some(({ amount }) => amount)
    ? totals.filter((total) => !wasCut(total)).map(({ amount }) => amount)
    : lines.filter(isPurchase).flatMap(amountsIn);
  return Math.max(0, ...amounts) || undefined;
}

/** "Fuel voucher 4c/L  -1.60" takes off 1.60. */
const priceCutIn = (line: string): number =>
  (PRICE_CUT.test(line) && amountsIn(line.replace(/[-−]/g, ' ')).at(-1)) || 0;

const hasTax = (lines: string[]) =>
  lines.some((line) => TAX_INSIDE.test(line) || (TAX.test(line) && amountsIn(line).some(Boolean)));

const taxAside = (line: string) => amountsIn(TAX_ASIDE.exec(line)?.[0] ?? '');

/**
 * Whether all printed taxes are 0, as for fresh food. Reads only lines that name a tax, as the next line may have
 * another amount.
 */
function isUntaxed(lines: string[]): boolean {
  const taxes = lines.flatMap((line) => (TAX_LINE.test(line) ? amountsIn(line) : taxAside(line)));
  return taxes.length > 0 && !taxes.some(Boolean);
}

/** The tax's line may also have the amount before tax, which is too large to be the tax. */
function taxIn(lines: string[], total: number, country: string | null): number | undefined {
  const most = splitTax(total, getTaxConfig(country).taxRate, 0, true).gst + TAX_ROUNDING;
  const amounts = lines.flatMap((line, i) => (TAX_LINE.test(line) ? amountsAt(lines, i) : taxAside(line)));
  return Math.max(0, ...amounts.filter((amount) => amount <= most)) || undefined;
}

/** Shops round the tax of each item. */
const TAX_ROUNDING = 0.05;

const MONTHS = 'jan feb mar apr may jun jul aug sep oct nov dec'.split(' ');
const MONTH = `(?<month>${MONTHS.join('|')})[a-z]*[.,]?`;
const DAY = '(?<day>\\d{1,2})(?:st|nd|rd|th)?';
const WRITTEN = [
  /(?<!\d)(?<year>20\d\d)-(?<month>\d\d)-(?<day>\d\d)(?!\d)/,
  new RegExp(`\\b${DAY}[ -]${MONTH}[ -](?<year>20\\d\\d)\\b`, 'i'),
  new RegExp(`\\b${MONTH} ${DAY},? (?<year>20\\d\\d)\\b`, 'i'),
];
const IN_NUMBERS = /(?<![\d./-])(\d{1,2})([/.-])(\d{1,2})\2(20\d\d|(?<=[/.])\d\d)(?![\d/-])/;

/**
 * The line in which a model gives the day of the purchase. Other lines may have other days, such as the first day of an
 * insurance.
 */
const isLabelledDay = (line: string) => /^date: \d{4}-\d\d-\d\d$/i.test(line);

const dateIn = (lines: string[], country: string | null) =>
  lines
    .filter((line) => !/\bdue\b/i.test(line))
    .map((line) => dateOf(line, country))
    .find(Boolean);

/** 03/04 is in March in the United States, elsewhere in April. */
function dateOf(line: string, country: string | null): string | undefined {
  const written = WRITTEN.map((form) => form.exec(line)?.groups).find(Boolean);
  if (written) {
    const month = MONTHS.indexOf(written.month!.toLowerCase()) + 1 || Number(written.month);
    return dayOf(Number(written.year), month, Number(written.day));
  }
  const [first = 0, , second = 0, digits = 0] = (IN_NUMBERS.exec(line) ?? []).slice(1).map(Number);
  const year = digits < 100 ? 2000 + digits : digits;
  const [day, month] = country === 'US' ? [second, first] : [first, second];
  return dayOf(year, month, day) ?? dayOf(year, day, month);
}

function dayOf(year: number, month: number, day: number): string | undefined {
  const date = new Date(Date.UTC(year, month - 1, day));
  return date.getUTCMonth() === month - 1 && date.getUTCDate() === day
    ? date.toISOString().slice(0, 10)
    : undefined;
}
