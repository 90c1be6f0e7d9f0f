import { isRecord } from '../../supabase/functions/_shared/isRecord';
import type { Json } from './database';

export { isRecord };

export const isSameJson = (a: unknown, b: unknown): boolean =>
  JSON.stringify(a ?? null) === JSON.stringify(b ?? null);

export const fieldsOf = (value: Json | undefined): Record<string, Json | undefined> =>
  isRecord(value) ? value : {};

/**
 * For the `catch` after reading a stored list. Replaces a broken list by an empty one, so that items can be added
 * again. Throws other failures, as the storage may work again later.
 */
export function emptyIfBroken(failure: unknown): never[] {
  if (failure instanceof SyntaxError) return [];
  throw failure;
}
