import type { z } from 'zod';
import { isRecord } from '@/core/json';
import { HOME_KEYS } from './caches';
import { readCopy } from './readCopy';

/**
 * Columns of the business, as the phone last cached them. Null if another business is cached, or if the values don't
 * match `columns`.
 */
export async function readKeptProfile<Columns>(
  businessId: string | null,
  columns: z.ZodType<Columns>,
): Promise<Columns | null> {
  const copy = await readCopy(HOME_KEYS.profile);
  if (!isRecord(copy) || copy.id !== businessId) return null;
  return columns.safeParse(copy).data ?? null;
}
