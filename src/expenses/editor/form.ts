import { getBusinessToday } from '@/core/businessDay';
import { withDecimalPoint } from '@/core/money';
import { defaultIsCapital, type GstCode, isGstCode } from '../categories';
import type { Expense, NewExpense } from '../types';

/** What the user has answered so far. Null: not answered. */
export interface ExpenseForm {
  description: string;
  vendor: string;
  /** As typed. */
  amount: string;
  /** "2025-04-10" */
  date: string;
  /** As stored, until the user picks one. */
  category: string | null;
  isCategoryPicked: boolean;
  isTaxIncluded: boolean;
  taxCode: GstCode | null;
  /** Null: worked out from the amount when it is needed. */
  taxAmount: number | null;
  isCapital: boolean | null;
}

export const MOST_VENDOR_CHARACTERS = 200;

export const openForm = (expense: Expense | null): ExpenseForm => ({
  description: expense?.description ?? '',
  vendor: expense?.vendor ?? '',
  amount: expense?.amount ? String(expense.amount) : '',
  date: expense?.date_incurred || getBusinessToday(),
  category: expense?.category ?? null,
  isCategoryPicked: false,
  isTaxIncluded: expense?.gst_included ?? false,
  taxCode: storedTaxCode(expense),
  taxAmount: expense?.gst_amount ?? null,
  isCapital: expense?.is_capital ?? null,
});

function storedTaxCode(expense: Expense | null): GstCode | null {
  if (isGstCode(expense?.gst_code)) return expense.gst_code;
  return expense?.gst_included ? 'gst' : null;
}

/** An amount as typed; NaN when it can't be read. A comma stands for the point, or parts the thousands. */
export function typedAmount(typed: string): number {
  const amount = Number.parseFloat(withDecimalPoint(typed.trim()).replaceAll(',', ''));
  return Number.isFinite(amount) ? amount : Number.NaN;
}

export const vendorOf = (typed: string): string => typed.trim().slice(0, MOST_VENDOR_CHARACTERS);

interface Saving {
  businessId: string;
  /** Null for a new expense. */
  expense: Expense | null;
  /** The user was asked for the tax. */
  hasTax: boolean;
  hasPhoto: boolean;
  /** The receipt's path in the bucket. */
  receipt: string | null;
}

/** What is stored of the form. What it leaves out stays as it is. */
export function rowOf(
  form: ExpenseForm,
  { businessId, expense, hasTax, hasPhoto, receipt }: Saving,
): NewExpense {
  const { category, isCategoryPicked } = form;
  return {
    user_id: businessId,
    description: form.description.trim(),
    vendor: vendorOf(form.vendor) || null,
    amount: typedAmount(form.amount),
    date_incurred: form.date,
    receipt_url: receipt,
    gst_included: hasTax && form.isTaxIncluded,
    ...(hasTax && form.taxCode && taxColumns(form, form.taxCode)),
    ...((isCategoryPicked || !expense) && {
      category: isCategoryPicked ? category : null,
      category_source: 'user',
    }),
    ...(!expense && { source: hasPhoto ? 'camera' : 'manual' }),
    ...(expense?.needs_review && { needs_review: false }),
  };
}

const taxColumns = ({ taxAmount, isCapital, category }: ExpenseForm, code: GstCode) => ({
  gst_code: code,
  gst_amount: code === 'gst' ? taxAmount : null,
  is_capital: code !== 'excluded' && (isCapital ?? defaultIsCapital(category)),
});
