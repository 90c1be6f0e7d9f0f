import { isRecord } from '../../supabase/functions/_shared/isRecord';
import type { Json } from './database';

export { isRecord };

/** Empty for anything but an object. */
export const fieldsOf = (value: Json | undefined): Record<string, Json | undefined> =>
  isRecord(value) ? value : {};
