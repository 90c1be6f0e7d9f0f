/*
 * Hashes a value's JSON text, so the order of keys matters.
 */
import { createHash } from 'node:crypto';

export const fingerprintOf = (value: unknown): string =>
  createHash('sha256').update(JSON.stringify(value)).digest('hex');
