import { getBusinessToday } from '@/core/businessDay';
import { getCachedCountry } from '@/core/identity';
import { amountWithCents, moneyText, readStoredAmount, withDecimalPoint } from '@/core/money';
import { t } from '@/i18n/messages';
import { taxName } from '@/i18n/tax';
import {
  defaultGstCodeForCategory,
  defaultIsCapital,
  type GstCode,
  gstCodeTexts,
  isGstCode,
} from '@/tax/expenseCategories';
import type { Expense } from '../types';

/** The answers so far. */
export interface ExpenseForm {
  description: string;
  vendor: string;
  /** As typed. */
  amount: string;
  /** "2025-04-10" */
  date: string;
  /** The stored category, until the user picks another. */
  category: string | null;
  isCategoryPicked: boolean;
  isTaxIncluded: boolean | null;
  taxCode: GstCode | null;
  /** If null, any tax is calculated from the amount. */
  taxAmount: number | null;
  isCapital: boolean | null;
}

export const MOST_VENDOR_CHARACTERS = 200;

export const startingForm = (expense: Expense | null): ExpenseForm => ({
  description: expense?.description ?? '',
  vendor: expense?.vendor ?? '',
  amount: expense?.amount ? moneyText(expense.amount) : '',
  date: expense?.date_incurred || getBusinessToday(),
  category: expense?.category ?? null,
  isCategoryPicked: false,
  // A stored `false` can also mean that nobody was asked, so it counts as unanswered.
  isTaxIncluded: expense?.gst_included || null,
  taxCode: storedTaxCode(expense),
  taxAmount: expense?.gst_amount ?? null,
  isCapital: expense?.is_capital ?? null,
});

function storedTaxCode(expense: Expense | null): GstCode | null {
  if (isGstCode(expense?.gst_code)) return expense.gst_code;
  return expense?.gst_included ? 'gst' : null;
}

/** The code with which the tax step begins: the expense's own, or what its receipt and category suggest. */
export function firstTaxCode(
  { taxCode, isTaxIncluded, category }: ExpenseForm,
  country: string | null,
): GstCode {
  const usual = defaultGstCodeForCategory(category, country);
  if (taxCode || isTaxIncluded) return taxCode ?? 'gst';
  return isTaxIncluded === false && usual === 'gst' ? 'gst_free' : usual;
}

/** A typed amount, or NaN. A comma can be the decimal point, or separate the thousands. */
export function typedAmount(typed: string): number {
  const amount = Number.parseFloat(withDecimalPoint(typed.trim()).replaceAll(',', ''));
  return Number.isFinite(amount) ? amount : Number.NaN;
}

export const vendorOf = (typed: string): string => typed.trim().slice(0, MOST_VENDOR_CHARACTERS);

/** The columns to store. Includes the category only if the user has picked one. */
export const columnsOf = (form: ExpenseForm, hasTax: boolean) => ({
  description: form.description.trim(),
  vendor: vendorOf(form.vendor) || null,
  amount: typedAmount(form.amount),
  date_incurred: form.date,
  gst_included: hasTax && form.isTaxIncluded === true,
  ...(hasTax && form.taxCode && taxColumns(form, form.taxCode)),
  ...(form.isCategoryPicked && { category: form.category, category_source: 'user' }),
});

const taxColumns = ({ taxAmount, isCapital, category }: ExpenseForm, code: GstCode) => ({
  gst_code: code,
  gst_amount: code === 'gst' ? taxAmount : null,
  is_capital: code !== 'excluded' && (isCapital ?? defaultIsCapital(category)),
});

/** "$88.00 · GST $8.00" */
export function priceText(expense: Expense): string {
  const country = getCachedCountry();
  const tax = taxName(country);
  const { amount, gst_amount } = expense;
  const code = storedTaxCode(expense);
  const taxText =
    gst_amount === null
      ? code && t(gstCodeTexts(code, country).labelKey, { tax })
      : `${tax} ${amountWithCents(gst_amount)}`;
  return [amountWithCents(readStoredAmount(amount)), taxText].filter(Boolean).join(' · ');
}
