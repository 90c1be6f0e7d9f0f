import { isRecord } from '../../supabase/functions/_shared/isRecord';
import type { Json } from './database';

export { isRecord };

export const isSameJson = (a: unknown, b: unknown): boolean =>
  JSON.stringify(a ?? null) === JSON.stringify(b ?? null);

/** Empty for anything but an object. */
export const fieldsOf = (value: Json | undefined): Record<string, Json | undefined> =>
  isRecord(value) ? value : {};

/**
 * For the `catch` of a stored list: a broken one is begun anew, or nothing could be added to it any more. A store that
 * fails may work again later.
 */
export function emptyIfBroken(failure: unknown): never[] {
  if (failure instanceof SyntaxError) return [];
  throw failure;
}
