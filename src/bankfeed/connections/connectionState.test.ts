/*
 * Checks the state chosen for a connection, against a fixed clock so that ages in minutes are
 * exact.
 */
import { expect, test } from 'vitest';
import { aBankConnection } from '../../../tests/support/banks.ts';
import { bankConnectionState } from './connectionState';

const NOW = new Date('2026-03-10T10:00:00Z');
const minutesOld = (minutes: number) => ({
  created_at: new Date(NOW.getTime() - minutes * 60_000).toISOString(),
});
const synced = { last_synced_at: '2026-03-10T09:00:00Z' };
const waiting = { history_note: 'waiting' } as const;

// The ages fall on either side of the limits at 15 and 30 minutes. The first rows carry a sync
// time as well, to show which field wins. "soon" is no date, so its age can't be worked out.
test.each([
  ['broken, whatever else', { status: 'inactive', sync_error: 'login', ...synced }, 'attention'],
  ['failing', { sync_error: 'login', ...synced }, 'error'],
  ['synced, with more to come', { sync_error: 'incomplete', ...synced }, 'synced'],
  ['without any history', { history_note: 'empty', ...synced }, 'empty'],
  ['just linked', { ...waiting, ...minutesOld(10) }, 'fetching'],
  ['waiting for a bank that has none yet', { ...waiting, ...minutesOld(20) }, 'empty'],
  ['waiting for too long', { ...waiting, ...minutesOld(31) }, 'stalled'],
  ['slow without a note', minutesOld(29), 'fetching'],
  ['linked nobody knows when', { created_at: 'soon' }, 'stalled'],
] as const)('a bank that is %s', (_case, fields, state) => {
  expect(bankConnectionState(aBankConnection(fields), NOW)).toBe(state);
});
