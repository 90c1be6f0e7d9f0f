import { parseFixedTime } from '@/core/clock';

type Fields = Record<string, unknown>;

const STAMPS = ['started_at', 'completed_at', 'edited_at', 'paid_at'];

export const hasPatchValues = (row: object, patch: object): boolean =>
  Object.entries(patch).every(([column, value]) => isSameColumnValue(column, (row as Fields)[column], value));

/**
 * Whether the backend and the phone have the same value in a job's column. The database formats some values in its own
 * way.
 */
export function isSameColumnValue(column: string, stored: unknown, local: unknown): boolean {
  if (JSON.stringify(stored) === JSON.stringify(local)) return true;
  if (!stored || !local) return isEmpty(stored) && isEmpty(local);
  if (STAMPS.includes(column)) return Date.parse(stored as string) === Date.parse(local as string);
  if (column === 'price') return Math.abs((stored as number) - (local as number)) < 0.005;
  if (column === 'status') return stored === 'pending' && local === 'pending_sync';
  if (column !== 'fixed_start_time') return false;
  const minute = parseFixedTime(stored);
  return minute !== null && minute === parseFixedTime(local);
}

const isEmpty = (value: unknown): boolean => value === undefined || value === null || value === '';
