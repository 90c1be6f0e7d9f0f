import { describe, expect, test } from 'vitest';
import { aClient, aJob } from '../../tests/support/records.ts';
import {
  formatActualDuration,
  formatElapsedSince,
  formatJobFromDB,
  isMoneyCommitted,
  type JobRow,
  runningTimerNeedsCheck,
} from './job';

const clients = aClient({ address_text: '1 Home St', lat: -27.1, lng: 153.1, notes: 'Mind the dog' });
const rental = { property_id: 'p1', location_address: '2 Rental Rd', lat: -27.9, lng: null };

test.each<[string, object, object]>([
  [
    'what is missing',
    { sort_order: null, duration_minutes: 0, service_type: '', price: null },
    { sort_order: 999, duration_minutes: 30, service_type: 'Service', price: 0, clientName: 'Unknown' },
  ],
  [
    'numbers kept as texts',
    { sort_order: '5', duration_minutes: 'long', price: '60.50' },
    { sort_order: 5, duration_minutes: 0, price: 60.5 },
  ],
  [
    'words that only the phone or a later app knows',
    { status: 'pending_sync', payment_status: 'bartered', frequency: 'Sometimes', archived: 'true' },
    { status: 'pending', payment_status: 'unpaid', frequency: null, archived: false },
  ],
  ['an older frequency', { frequency: 'Monthly' }, { frequency: 'Monthly (4w)' }],
  ['a property', { ...rental, clients }, { address: '2 Rental Rd', lat: -27.9, lng: 153.1 }],
  ['a property without an address', { ...rental, location_address: '', clients }, { address: '1 Home St' }],
  [
    'a place that is not a property',
    { ...rental, property_id: null, clients },
    { address: '1 Home St', lat: -27.1, lng: 153.1 },
  ],
  [
    'a client by name alone',
    { client_id: 'c1', client_name: 'Bo', client_address: '3 Far Ln' },
    { clientId: 'c1', clientName: 'Bo', address: '3 Far Ln', lat: null },
  ],
  ['no address', {}, { address: 'No Address' }],
  ['instructions of the client', { clients }, { client_instructions: 'Mind the dog', notes: null }],
  [
    'instructions of the job',
    { clients, client_instructions: 'Use the side gate' },
    { client_instructions: 'Use the side gate' },
  ],
])('a job from its row: %s', (_case, fields, expected) => {
  expect(formatJobFromDB({ ...aJob(), ...fields } as JobRow)).toMatchObject(expected);
});

test('money that was taken or is on its way holds a visit', () => {
  expect(['paid', 'refund_pending', 'invoiced', 'failed', null].map(isMoneyCommitted)).toEqual([
    true,
    true,
    false,
    false,
    false,
  ]);
});

describe('times on site', () => {
  const start = '2025-01-06T08:00:00+00:00';
  const after = (minutes: number) => Date.parse(start) + minutes * 60_000;

  test.each([
    ['2025-01-06T09:05:00+00:00', '1h 5m'],
    ['2025-01-06T19:00:00+10:00', '1h 0m'],
    ['2025-01-06T08:00:20+00:00', '1m'],
    [start, null],
    [null, null],
  ])('until %s: %s', (end, text) => {
    expect(formatActualDuration(start, end)).toBe(text);
  });

  test('so far', () => {
    expect([-5, 0.9, 61.9].map((minutes) => formatElapsedSince(start, after(minutes)))).toEqual([
      '0m',
      '0m',
      '1h 1m',
    ]);
    expect(formatElapsedSince(null)).toBeNull();
  });

  test.each([
    [30, 120],
    [0, 120],
    [120, 240],
  ])('a timer of %d planned minutes is checked after %d', (planned, due) => {
    expect(runningTimerNeedsCheck(start, planned, after(due))).toBe(false);
    expect(runningTimerNeedsCheck(start, planned, after(due + 0.1))).toBe(true);
    expect(runningTimerNeedsCheck(null, planned)).toBe(false);
  });
});
