import { createHash } from 'node:crypto';

/** A short text that is the same exactly when the value is. */
export const fingerprintOf = (value: unknown): string =>
  createHash('sha256').update(JSON.stringify(value)).digest('hex');
