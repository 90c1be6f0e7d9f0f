import { isRecord } from '../../supabase/functions/_shared/isRecord';
import type { Json } from './database';

export { isRecord };

export const isSameJson = (a: unknown, b: unknown): boolean =>
  JSON.stringify(a ?? null) === JSON.stringify(b ?? null);

export const fieldsOf = (value: Json | undefined): Record<string, Json | undefined> =>
  isRecord(value) ? value : {};
