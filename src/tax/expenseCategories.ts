import type { IconName } from '@/app/ui/Icon';
import { round2Money } from '@/core/money';
import { t, type TextKey } from '@/i18n/messages';

// The expense categories, and each one's usual line on the owner's income-tax return. The lines' names stay in English,
// like the forms.

const TAX_LINE_COUNTRIES = ['US', 'AU', 'GB'] as const;
export type TaxLineCountry = (typeof TAX_LINE_COUNTRIES)[number];

export const TAX_FORM_NAMES: Record<TaxLineCountry, string> = {
  US: 'Schedule C (Form 1040)',
  AU: 'Business and professional items schedule (P8)',
  GB: 'SA103S Self-employment (short)',
};

export interface TaxLine {
  /** The line's number on the US form. Null elsewhere. */
  code: string | null;
  name: string;
  /** Advice for the accountant, in exports. */
  note?: string;
  /** A purchase that is written off over years, not a running cost. */
  capital?: boolean;
  /** The usual place on an Australian BAS: G10 for capital purchases, G11 for others. */
  basLabel?: 'G10' | 'G11';
}

type Extras = Pick<TaxLine, 'note' | 'capital'>;

const us = (code: string, name: string, extras?: Extras): TaxLine => ({ code, name, ...extras });
const au = (name: string, basLabel?: TaxLine['basLabel'], extras?: Extras): TaxLine => ({
  code: null,
  name,
  ...(basLabel && { basLabel }),
  ...extras,
});
const gb = (name: string, extras?: Extras): TaxLine => ({ code: null, name, ...extras });

const US_SUPPLIES = us('22', 'Supplies');
const US_OTHER = us('27b', 'Other expenses (list in Part V)');
const AU_OTHER = au('All other expenses', 'G11');
const GB_OTHER = gb('Other allowable business expenses');
const GB_FINANCE = gb('Interest and bank and credit card financial charges');
const GB_OFFICE = gb('Phone, fax, stationery and other office costs');
const GB_PREMISES = gb('Rent, rates, power and insurance costs');
const GB_STAFF = gb('Wages, salaries and other staff costs');
const GB_TRAVEL = gb('Car, van and travel expenses');

/**
 * In the order in which the app offers them. A category isn't offered in the US, Australia or Britain if it has no tax
 * line for that country.
 */
const CATEGORIES = {
  supplies: {
    icon: 'leaf-outline',
    US: US_SUPPLIES,
    AU: AU_OTHER,
    GB: gb('Cost of goods bought for resale or goods used'),
  },
  fuel_equipment: { icon: 'flame-outline', US: US_SUPPLIES, AU: AU_OTHER, GB: GB_OTHER },
  vehicle: {
    icon: 'car-outline',
    US: us('9', 'Car and truck expenses', {
      note: 'Actual expense method only. Not claimable on top of the standard mileage rate.',
    }),
    AU: au('Motor vehicle expenses', 'G11'),
    GB: GB_TRAVEL,
  },
  equipment: {
    icon: 'construct-outline',
    US: us('13', 'Depreciation and section 179 expense deduction', {
      capital: true,
      note: 'Line 22 instead if under the de minimis safe harbor.',
    }),
    AU: au('Depreciation expenses', 'G10', { capital: true, note: 'Instant asset write-off if eligible.' }),
    GB: gb('Capital allowances (not an expense box)', { capital: true }),
  },
  repairs: {
    icon: 'build-outline',
    US: us('21', 'Repairs and maintenance'),
    AU: au('Repairs and maintenance', 'G11'),
    GB: gb('Repairs and maintenance of property and equipment'),
  },
  contract_labor: {
    icon: 'people-outline',
    US: us('11', 'Contract labor'),
    AU: au('Contractor, sub-contractor and commission expenses', 'G11'),
    GB: GB_STAFF,
  },
  wages: {
    icon: 'cash-outline',
    US: us('26', 'Wages (less employment credits)'),
    AU: au('All other expenses', undefined, {
      note: 'Also report the total at P15 (Total salary and wage expenses).',
    }),
    GB: GB_STAFF,
  },
  insurance: {
    icon: 'shield-checkmark-outline',
    US: us('15', 'Insurance (other than health)'),
    AU: AU_OTHER,
    GB: GB_PREMISES,
  },
  phone: { icon: 'call-outline', US: us('25', 'Utilities'), AU: AU_OTHER, GB: GB_OFFICE },
  software: { icon: 'laptop-outline', US: us('18', 'Office expense'), AU: AU_OTHER, GB: GB_OFFICE },
  advertising: { icon: 'megaphone-outline', US: us('8', 'Advertising'), AU: AU_OTHER, GB: GB_OTHER },
  professional: {
    icon: 'briefcase-outline',
    US: us('17', 'Legal and professional services'),
    AU: AU_OTHER,
    GB: gb('Accountancy, legal and other professional fees'),
  },
  bank_fees: { icon: 'card-outline', US: US_OTHER, AU: AU_OTHER, GB: GB_FINANCE },
  equipment_hire: {
    icon: 'key-outline',
    US: us('20a', 'Rent or lease: vehicles, machinery, and equipment'),
    AU: au('Lease expenses', 'G11'),
    GB: GB_PREMISES,
  },
  rent: {
    icon: 'home-outline',
    US: us('20b', 'Rent or lease: other business property'),
    AU: au('Rent expenses', 'G11'),
    GB: GB_PREMISES,
  },
  licences: { icon: 'ribbon-outline', US: us('23', 'Taxes and licenses'), AU: AU_OTHER, GB: GB_OTHER },
  tip_fees: { icon: 'trash-bin-outline', US: US_OTHER, AU: AU_OTHER, GB: GB_OTHER },
  uniforms: { icon: 'shirt-outline', US: US_SUPPLIES, AU: AU_OTHER, GB: GB_OTHER },
  travel: { icon: 'airplane-outline', US: us('24a', 'Travel'), AU: AU_OTHER, GB: GB_TRAVEL },
  meals: {
    icon: 'restaurant-outline',
    US: us('24b', 'Deductible meals', {
      note: 'Amount shown is the full receipt. Usually only 50% is deductible: enter the deductible part on line 24b.',
    }),
  },
  training: { icon: 'school-outline', US: US_OTHER, AU: AU_OTHER, GB: GB_OTHER },
  interest: {
    icon: 'trending-up-outline',
    US: us('16b', 'Interest: other'),
    AU: au('Total interest expenses'),
    GB: GB_FINANCE,
  },
  other: { icon: 'ellipsis-horizontal-circle-outline', US: US_OTHER, AU: AU_OTHER, GB: GB_OTHER },
} satisfies Record<string, { icon: IconName } & Partial<Record<TaxLineCountry, TaxLine>>>;

export type ExpenseCategoryKey = keyof typeof CATEGORIES;

export interface ExpenseCategory {
  /** What an expense stores as its category. */
  key: ExpenseCategoryKey;
  labelKey: TextKey;
  hintKey: TextKey;
  icon: IconName;
  taxLines: Partial<Record<TaxLineCountry, TaxLine>>;
}

export const EXPENSE_CATEGORY_KEYS = Object.keys(CATEGORIES) as ExpenseCategoryKey[];

const EXPENSE_CATEGORIES: ExpenseCategory[] = EXPENSE_CATEGORY_KEYS.map((key) => {
  const { icon, ...taxLines } = CATEGORIES[key];
  return {
    key,
    labelKey: `expenseCategories.${key}`,
    hintKey: `expenseCategories.${key}Hint`,
    icon,
    taxLines,
  };
});

const byKey = new Map<string, ExpenseCategory>(
  EXPENSE_CATEGORIES.map((category) => [category.key, category]),
);

/** In a vendor's rule, the category of purchases that aren't business expenses. */
export const NOT_BUSINESS_KEY = 'not_business';

/** The country whose tax return we know; null for others. */
function toTaxLineCountry(country: string | null | undefined): TaxLineCountry | null {
  const code = country?.toUpperCase();
  return TAX_LINE_COUNTRIES.find((known) => known === (code === 'UK' ? 'GB' : code)) ?? null;
}

/** Countries whose tax return we don't know, such as New Zealand, get Australia's categories. */
export function getExpenseCategories(country: string | null | undefined): ExpenseCategory[] {
  const place = toTaxLineCountry(country) ?? 'AU';
  return EXPENSE_CATEGORIES.filter(({ taxLines }) => taxLines[place]);
}

export const getExpenseCategory = (key: string | null | undefined): ExpenseCategory | null =>
  byKey.get(key ?? '') ?? null;

/** Also false for a category that isn't offered in the country. */
export const isExpenseCategoryKey = (
  value: unknown,
  country: string | null | undefined,
): value is ExpenseCategoryKey => getExpenseCategories(country).some(({ key }) => key === value);

export function getTaxLine(
  key: string | null | undefined,
  country: string | null | undefined,
): TaxLine | null {
  const place = toTaxLineCountry(country);
  return (place && getExpenseCategory(key)?.taxLines[place]) ?? null;
}

/** "Line 22: Supplies", or the name alone without a `code`. */
export function formatTaxLine(line: TaxLine | null): string {
  if (!line) return '';
  return line.code ? `Line ${line.code}: ${line.name}` : line.name;
}

const CAPITAL_ADVICE = 'Capital purchase: may need depreciation or a write-off, ask your accountant';

/** The line with its advice, in English like the forms. */
export function formatTaxLineForExport(line: TaxLine | null): string {
  const advice = [line?.capital && CAPITAL_ADVICE, line?.note].filter(Boolean).join(' ');
  return formatTaxLine(line) + (advice && ` (${advice})`);
}

/** How an expense counts for GST. Only "gst" has tax that can be claimed. */
const GST_CODES = ['gst', 'gst_free', 'input_taxed', 'excluded'] as const;
export type GstCode = (typeof GST_CODES)[number];

type CodeTexts = Record<GstCode, { labelKey: TextKey; hintKey: TextKey }>;

/** In the words of Australia's return, the BAS. */
const BAS_TEXTS: CodeTexts = {
  gst: { labelKey: 'gstCodes.gst', hintKey: 'gstCodes.gstHint' },
  gst_free: { labelKey: 'gstCodes.gst_free', hintKey: 'gstCodes.gst_freeHint' },
  input_taxed: { labelKey: 'gstCodes.input_taxed', hintKey: 'gstCodes.input_taxedHint' },
  excluded: { labelKey: 'gstCodes.excluded', hintKey: 'gstCodes.excludedHint' },
};

const UNTAXED = { labelKey: 'gstCodes.gst_free', hintKey: 'gstCodes.exemptHint' } as const;
const RETURN_TEXTS: CodeTexts = {
  gst: { labelKey: 'gstCodes.gst', hintKey: 'gstCodes.claimedHint' },
  gst_free: UNTAXED,
  input_taxed: UNTAXED,
  excluded: { labelKey: 'gstCodes.notOnReturn', hintKey: 'gstCodes.notOnReturnHint' },
};

/** Whether the business lodges Australia's BAS. An unknown country counts as Australia. */
export const lodgesBas = (country: string | null): boolean => (country ?? 'AU') === 'AU';

export const gstCodeTexts = (code: GstCode, country: string | null) =>
  (lodgesBas(country) ? BAS_TEXTS : RETURN_TEXTS)[code];

export const isGstCode = (value: unknown): value is GstCode => GST_CODES.some((code) => code === value);

const UNUSUAL_GST_CODES = new Map<string | null | undefined, GstCode>([
  ['wages', 'excluded'],
  ['interest', 'input_taxed'],
  ['bank_fees', 'input_taxed'],
  ['licences', 'gst_free'],
]);

/** Insurance bears no VAT in Britain and no GST in Canada, unlike in Australia and New Zealand. */
const UNTAXED_INSURANCE: (string | null | undefined)[] = ['GB', 'CA'];

export const defaultGstCodeForCategory = (key: string | null | undefined, country?: string | null): GstCode =>
  key === 'insurance' && UNTAXED_INSURANCE.includes(country)
    ? 'gst_free'
    : (UNUSUAL_GST_CODES.get(key) ?? 'gst');

export const defaultIsCapital = (key: string | null | undefined): boolean => key === 'equipment';

/** The tax in an amount that includes it. The rate is a fraction. */
export function gstShare(amount: number, rate: number): number {
  const isTaxed = Number.isFinite(amount) && Number.isFinite(rate) && amount > 0 && rate > 0;
  return isTaxed ? round2Money((amount * rate) / (1 + rate)) : 0;
}

/** A category that this version of the app doesn't know is named by its key. */
export function categoryLabel(key: string | null): string {
  const known = getExpenseCategory(key);
  return known ? t(known.labelKey) : key || t('expenseCategories.uncategorised');
}
