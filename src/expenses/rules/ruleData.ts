/*
 * Reads and deletes a business's category rules in the backend, and makes store keys readable.
 */
import { getClient } from '@/core/backend/state';
import type { Row } from '@/core/database';
import { dataOf } from '@/core/net';
import { NOT_BUSINESS_KEY } from '@/tax/expenseCategories';

const CALL_MS = 8000;

/** The category that a store's receipts get. */
export type VendorRule = Pick<Row<'expense_rules'>, 'id' | 'vendor_key' | 'category'>;

/**
 * Besides the rules marked as not business, this also leaves out those with a null category, since
 * in SQL a comparison with null is never true.
 */
export const fetchVendorRules = (businessId: string): Promise<VendorRule[]> =>
  dataOf(
    getClient()
      .from('expense_rules')
      .select('id, vendor_key, category')
      .eq('business_id', businessId)
      .neq('category', NOT_BUSINESS_KEY)
      .order('vendor_key'),
    CALL_MS,
  );

/**
 * Both ids must match, so the id of another business's rule deletes nothing.
 */
export async function deleteVendorRule(id: string, businessId: string): Promise<void> {
  await dataOf(
    getClient().from('expense_rules').delete().eq('id', id).eq('business_id', businessId),
    CALL_MS,
  );
}

/** Turns the key "greenline mowers" into "Greenline Mowers". */
export const prettyVendor = (key: string): string =>
  key.toLowerCase().replace(/(^|[\s&])[a-z]/g, (start) => start.toUpperCase());
