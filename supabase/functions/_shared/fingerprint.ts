import { createHash } from 'node:crypto';

/** A short text that changes whenever the value does. */
export const fingerprintOf = (value: unknown): string =>
  createHash('sha256').update(JSON.stringify(value)).digest('hex');
