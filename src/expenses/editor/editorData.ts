import { z } from 'zod';
import { callFunctionDirectly, readAccessToken } from '@/core/backend/directCall';
import { getClient } from '@/core/backend/state';
import { isIsoDay } from '@/core/businessDay';
import { ensureModelConsent } from '@/core/modelConsent';
import { abortAfter, dataOf } from '@/core/net';
import { readKeptProfile } from '@/core/offline/keptProfile';
import { type ExpenseCategoryKey, isExpenseCategoryKey } from '@/tax/expenseCategories';
import { EXTRACTABLE_RECEIPT_TYPES, readReceiptAsBase64, sniffReceiptImageType } from '@/core/receipts';
import type { TaxProfile } from './taxStep';

const SUGGESTION_MS = 4000;
const READING_MS = 15_000;

const KeptTaxProfile = z.object({
  country: z.string().min(1),
  is_gst_registered: z.boolean(),
  custom_tax_rate: z.number().nullable().catch(null),
  business_name: z.string().nullable().catch(null),
});

export const readKeptTaxProfile = (businessId: string): Promise<TaxProfile | null> =>
  readKeptProfile(businessId, KeptTaxProfile);

export interface CategorySuggestion {
  category: ExpenseCategoryKey;
  /** "rule": the business's own choice for this store. "default": the usual one. */
  source: 'rule' | 'default';
}

export async function suggestCategory(
  vendor: string,
  country: string | null,
): Promise<CategorySuggestion | null> {
  const call = getClient().rpc('suggest_expense_category', { p_vendor: vendor });
  const [first] = await dataOf(call, SUGGESTION_MS);
  if (!first || !isExpenseCategoryKey(first.category, country)) return null;
  const { category, source } = first;
  return source === 'rule' || source === 'default' ? { category, source } : null;
}

/** An unusable value counts as missing. */
const orNothing = <T>(field: z.ZodType<T>) => field.optional().catch(undefined);

const ReceiptFields = z.object({
  description: orNothing(z.string().trim().min(1)),
  vendor: orNothing(z.string().trim().min(1)),
  amount: orNothing(z.number().positive()),
  date: orNothing(z.string().refine(isIsoDay)),
  tax_included: orNothing(z.boolean()),
  tax_amount: orNothing(z.number().positive()),
  category: orNothing(z.string()),
});
const Reply = z.object({ success: z.literal(true), extraction: ReceiptFields });

export type ReceiptFields = z.infer<typeof ReceiptFields>;

/** What a receipt's picture says. Null if the file can't be used, or if the member doesn't let a model read it. */
export async function readReceiptFields(uri: string, country: string | null): Promise<ReceiptFields | null> {
  const image = await readReceiptAsBase64(uri);
  const type = image && sniffReceiptImageType(image);
  if (!type || !EXTRACTABLE_RECEIPT_TYPES.includes(type)) return null;
  if (!(await ensureModelConsent('reading'))) return null;
  const token = await readAccessToken();
  const { signal, clear } = abortAfter(READING_MS);
  try {
    const question = { image_base64: image, media_type: type, country };
    const response = await callFunctionDirectly('extract-receipt', token, question, signal);
    if (!response.ok) throw new Error(`The reading was answered with status ${response.status}`);
    return Reply.parse(await response.json()).extraction;
  } finally {
    clear();
  }
}
