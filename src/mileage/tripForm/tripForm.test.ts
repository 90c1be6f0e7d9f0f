/*
 * Checks how typed text becomes a trip draft, and how a stored trip becomes text. The tables
 * override one field of a complete form through `read`, then compare a field of the draft or the
 * key of the problem. Stored trips pass through `startingTripForm` first, so their tests cover the
 * way there and back.
 */
import { expect, test } from 'vitest';
import type { MileageContext } from '@/utils/mileage/records';
import { aTrip } from '../../../tests/support/records';
import { startingTripForm, readTripForm, type TripForm } from './tripForm';

const ctx: MileageContext = {
  businessId: 'sam',
  userId: 'sam',
  role: 'owner',
  country: 'AU',
  tz: 'Australia/Sydney',
  start: null,
  settings: null,
  vehicles: [],
  allVehicles: [],
  rates: [],
};
const hugo = { label: 'Hugo, 4 Hill Rd', point: null, clientName: 'Hugo' };
const shed = { label: 'Tool Shed', point: null };
const filled: TripForm = {
  ...startingTripForm(ctx, null, '2025-01-06'),
  from: hugo,
  to: shed,
  distance: '10',
};
const read = (fields: Partial<TripForm>, country = 'AU') =>
  readTripForm({ ...filled, ...fields }, { id: 'new', ctx: { ...ctx, country }, trip: null });

// 12.5 km / 1.609344 = 7.767, so 7.77 miles. The limit applies to the rounded miles: 3218.69 km
// gives 2000 and passes, 3218.7 km gives 2000.01 and doesn't. 0.008 km rounds to 0 miles.
test.each([
  ['12,5', 'AU', 7.77],
  ['12,5', 'US', 12.5],
  ['3218.69', 'AU', 2000],
  ['3218.7', 'AU', 'mileage.invalidTripKm'],
  ['0.008', 'AU', 'mileage.invalidTripKm'],
  ['1,234.5', 'US', 'mileage.invalidTrip'],
  ['', 'US', 'mileage.invalidTrip'],
])('a distance of "%s" in %s: %s', (distance, country, outcome) => {
  const draft = read({ distance }, country);
  expect(typeof draft === 'string' ? draft : draft.miles).toBe(outcome);
});

test('a stored distance is saved as it is stored, unless it was changed', () => {
  const trip = aTrip({ miles_counted: 12.34 });
  const form = startingTripForm(ctx, trip, '2025-01-07');
  const save = (distance: string) => readTripForm({ ...form, distance }, { id: 'new', ctx, trip });
  expect(form.distance).toBe('19.86');
  expect(save('19.86')).toMatchObject({ miles: 12.34 });
  expect(save('19.87')).toMatchObject({ miles: 12.35 });
});

// Sydney is 11 hours ahead of UTC in January, so 8:30 on the 6th is 21:30 on the 5th.
test.each([
  ['quarter past', 'mileage.tripTimeBad'],
  ['8:30am', '2025-01-05T21:30:00.000Z'],
  [' ', null],
])('a trip at "%s"', (time, outcome) => {
  const draft = read({ time });
  expect(typeof draft === 'string' ? draft : draft.startedAt).toBe(outcome);
});

test('an automatic trip keeps its time, and a trip without a label its place', () => {
  const trip = aTrip({ started_at: '2025-01-05T21:30:00Z', from_label: '' });
  const draft = readTripForm(startingTripForm(ctx, trip, ''), { id: 'new', ctx, trip });
  expect(draft).toMatchObject({ fromLabel: 'Start location' });
  expect(draft).not.toHaveProperty('startedAt');
});

// The shed has no client, so the second case takes the name from the start.
test.each([
  [{ purpose: ' Fuel ' }, 'Fuel'],
  [{ purpose: ' ' }, 'Job for Hugo'],
  [{ from: shed }, 'Business trip'],
])('the purpose of %j', (fields, purpose) => {
  expect(read(fields)).toMatchObject({ purpose });
});
