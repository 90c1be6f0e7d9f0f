import { afterEach, expect, test, vi } from 'vitest';
import { setClock } from '../../../../tests/support/clock.ts';
import { setCachedTzid } from '@/core/identity';
import { scopeFor } from './scope';

const all = { searchQuery: '', filterType: 'all', statusFilter: 'all' } as const;

afterEach(() => vi.useRealTimers());

test.each([
  ['all', 7, null, null],
  ['30days', 7, '2026-09-05', '2026-10-05'],
  ['q2', 7, '2026-10-01', '2026-12-31'],
  ['last_fy', 4, '2025-04-01', '2026-03-31'],
] as const)('%s, with a year from month %i, runs from %s to %s', (filterType, startMonth, p_from, p_to) => {
  vi.setSystemTime('2026-10-04T13:30Z');
  setCachedTzid('Australia/Sydney');
  expect(scopeFor({ ...all, filterType }, startMonth)).toMatchObject({ p_from, p_to });
});

test('the last days of a business without a zone end with the phone’s today', () => {
  setClock('2026-10-04T21:00[America/Chicago]');
  setCachedTzid('Etc/UTC');
  expect(scopeFor({ ...all, filterType: '30days' }, 1).p_to).toBe('2026-10-04');
});

test('a long search is cut, but not inside an emoji', () => {
  const start = `${'a'.repeat(99)}🌿`;
  expect(scopeFor({ ...all, searchQuery: `  ${start}${'b'.repeat(50)} ` }, 7).p_search).toBe(start);
});
