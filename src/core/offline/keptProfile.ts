import type { z } from 'zod';
import { isRecord } from '@/core/json';
import { HOME_KEYS } from './caches';
import { readCopy } from './readCopy';

/** Columns of the business, as the phone last had them. Null when it has none of that business, or they don't fit. */
export async function readKeptProfile<Columns>(
  businessId: string | null,
  columns: z.ZodType<Columns>,
): Promise<Columns | null> {
  const copy = await readCopy(HOME_KEYS.profile);
  if (!isRecord(copy) || copy.id !== businessId) return null;
  return columns.safeParse(copy).data ?? null;
}
