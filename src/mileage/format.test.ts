/*
 * Pins the exact wording of distances, money, days, deductions and trip reasons. Most cases call
 * one formatter with a country and compare the whole string, so a changed translation, rate or
 * rounding rule shows up here. Trips are built with `aTrip` and stops with the local `stop`, and
 * each case overrides just the fields it is about.
 */
import { afterEach, expect, test } from 'vitest';
import { setLookupLanguage } from '@/i18n/messages';
import { deductionLine } from '@/utils/mileage/totals';
import type { PhoneStop } from '@/utils/mileage/tripStops';
import { aTrip } from '../../tests/support/records.ts';
import {
  classLabel,
  deductionText,
  formatDay,
  formatDistance,
  formatDistanceOrZero,
  formatMoney,
  formatOdometer,
  formatStopDuration,
  formatStopWindow,
  formatWholeDistance,
  formatWholeMoney,
  methodLabel,
  placeLabel,
  tripReason,
} from './format';

// The lookup language outlives a test, so the Spanish set below would otherwise leak into the
// tests that follow.
afterEach(() => setLookupLanguage('en'));

test('distances are in the unit of the country', () => {
  expect(formatDistance(2, 'US')).toBe('2.0 mi');
  expect(formatDistance('3.456', 'US')).toBe('3.46 mi');
  // 12.5 mi × 1.609344 is 20.1168 km, which is written with two decimals.
  expect(formatDistance(12.5, 'AU')).toBe('20.12 km');
  expect(formatDistance(1000, null)).toBe('1,609.34 km');
  for (const missing of [null, undefined, '', 'far', Number.NaN]) {
    expect(formatDistance(missing, 'US')).toBe('');
    expect(formatDistanceOrZero(missing, 'AU')).toBe('0 km');
  }
  // This input is in kilometres already, so 1609.6 is only rounded and not converted.
  expect(formatWholeDistance(1609.6, 'AU')).toBe('1,610 km');
  expect([12345, 10.25, Number.NaN].map((reading) => formatOdometer(reading, 'AU'))).toEqual([
    '12,345 km',
    '10.3 km',
    '',
  ]);
});

test('money, days and lengths', () => {
  expect(formatMoney(1234.5, 'US')).toBe('$1,234.50');
  expect(formatWholeMoney(1234.5, 'GB')).toBe('£1,235');
  expect(formatDay('2026-03-02', 'AU')).toBe('Mon 2 Mar');
  expect(formatDay('2026-03-02', 'US', 'd LLL yyyy')).toBe('2 Mar 2026');
  // February has no 30th, so the text comes back as it went in.
  expect(formatDay('2026-02-30', 'AU')).toBe('2026-02-30');
  // 59.6 is rounded to 60 before the hours are split off, which gives "1 h 0 min" and not "60
  // min".
  expect([59.6, -5, 125].map((minutes) => formatStopDuration(minutes))).toEqual([
    '1 h 0 min',
    '0 min',
    '2 h 5 min',
  ]);
  // The country stays US here, so the Spanish month shows that the language picks the words.
  setLookupLanguage('es');
  expect(formatDay('2026-03-02', 'US', 'LLLL')).toBe('marzo');
});

test('what a newer version may have stored still has a label', () => {
  expect(['personal', 'charity', null].map((each) => classLabel(each))).toEqual([
    'Personal',
    'Business',
    'Business',
  ]);
  expect(['manual', 'satellite'].map((each) => methodLabel(each))).toEqual(['entered', 'road distance']);
});

/**
 * The day range is wide enough to take in every trip used here, so the rates depend only on the
 * trips' own days and the country.
 */
const deducted = (country: string, ...trips: [day: string, miles: number][]) => {
  const rows = trips.map(([trip_date, miles_counted]) => aTrip({ trip_date, miles_counted }));
  return deductionText(
    deductionLine(rows, [], country, '2000-01-01', '2100-01-01', () => true, '2100-01-01'),
    country,
  );
};

test('the deduction shows how it was reckoned', () => {
  expect(deducted('US', ['2025-03-01', 12.5])).toBe('Mileage deduction: 12.5 mi × 70¢/mi = $8.75');
  expect(deducted('AU', ['2026-03-01', 100])).toBe('Mileage deduction: 160.93 km × 88¢/km = $141.62');
  // The trips are passed newest first, yet the June band is written first. The amount is 1,200.5 ×
  // 0.725 + 80 × 0.76 = 870.3625 + 60.80, rounded to 931.16.
  expect(deducted('US', ['2026-07-01', 80], ['2026-06-30', 1200.5])).toBe(
    'Mileage deduction: 1,200.5 mi × 72.5¢/mi + 80.0 mi × 76¢/mi = $931.16',
  );
});

/**
 * The default stop starts at 23:05 UTC on 1 March, which is 9:05 am on 2 March in Brisbane, and so
 * its `date` is the 2nd.
 */
const stop = (purpose?: PhoneStop['purpose'], more: Partial<PhoneStop> = {}): PhoneStop => ({
  date: '2026-03-02',
  lat: -27.5,
  lng: 153,
  startedAt: '2026-03-01T23:05:00.000Z',
  endedAt: '2026-03-01T23:20:00.000Z',
  purpose,
  ...more,
});

test('a stop is told by the clocks of the business', () => {
  // Locale data may put a no-break space before "am", so all white space is made plain before
  // comparing.
  const window = formatStopWindow(stop(), 'Australia/Brisbane', 'AU').replaceAll(/\s/g, ' ');
  expect(window).toBe('Mon 2 Mar, 9:05 am to 9:20 am');
});

test('the ends of a trip', () => {
  // An empty label falls back to "Start location", and the kind `end` is what adds "Back to".
  const trip = { from_kind: 'start', from_label: '', to_kind: 'end', to_label: '5 Home Road' };
  expect(placeLabel(trip, 'from')).toBe('From Start location');
  expect(placeLabel(trip, 'to')).toBe('Back to 5 Home Road');
  const other = { from_kind: 'job', from_label: 'Ada Fern', to_kind: 'home', to_label: '5 Home Road' };
  expect([placeLabel(other, 'from'), placeLabel(other, 'to')]).toEqual(['Ada Fern', '5 Home Road']);
});

const recorded = { method: 'recorded', miles_recorded: 10 } as const;
/**
 * 12 miles recorded against 10 counted leaves out the 2.0 mi named in the reasons below.
 */
const detour = { method: 'lookup', miles_recorded: 12, miles_counted: 10 } as const;
/**
 * Starts the trip at 23:10, five minutes after the default stop began, so that stop no longer
 * explains the missing miles.
 */
const elsewhere = { started_at: '2026-03-01T23:10:00+00:00' };

// Several rows meet more than one condition and so pin the order of the checks. An unconfirmed
// stop wins over a start from home, for example, and a recording that needs a look wins over an
// end at home.
test.each<[string | null, Parameters<typeof aTrip>[0], PhoneStop[]?]>([
  [null, { source: 'manual' }],
  ['Travel between jobs', {}],
  ['Home to first job (commuting)', { ...recorded, from_kind: 'start', classification: 'commuting' }],
  ['Home to first job (place of business)', { ...detour, from_kind: 'start' }],
  ['Last job to home (place of business)', { to_kind: 'end' }],
  ['Last job to home (commuting)', { ...recorded, to_kind: 'end', classification: 'commuting' }],
  ['Recorded 12.0 mi needs a look: road distance counted', { ...detour, to_kind: 'end' }],
  ['Personal detour: 2.0 mi excluded', detour, [stop(), stop('personal')]],
  ['Stop on the way: 2.0 mi not counted', { ...detour, from_kind: 'start' }, [stop('job'), stop('trip')]],
  ['Recorded 12.0 mi needs a look: road distance counted', detour, [stop('job')]],
  ['Recorded 12.0 mi needs a look: road distance counted', { ...detour, ...elsewhere }, [stop()]],
  ['Supplies stop at Tool Shed', recorded, [stop('supplies', { label: 'Tool Shed' })]],
  ['Supplies stop', recorded, [stop('supplies')]],
  ['Travel between jobs', recorded, [stop('supplies', { date: '2026-03-03' })]],
])('"%s"', (reason, fields, stops = []) => {
  expect(tripReason(aTrip({ trip_date: '2026-03-02', ...fields }), stops, 'US')).toBe(reason);
});
