import type { Json } from './database';

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** Empty for anything but an object. */
export const fieldsOf = (value: Json | undefined): Record<string, Json | undefined> =>
  isRecord(value) ? value : {};
