import { expect, test } from 'vitest';
import { cadenceFieldsForVisitUpdate, type EndCondition, endConditionFromJob } from './endCondition';
import { bookingUsualService, requiredJobLength, rescheduledVisitLength } from './lengths';

test('a typed length is a whole number of minutes', () => {
  expect(requiredJobLength(' 45 ')).toBe(45);
  const refused = ['', '0', '045', '45.0', '+45', '4 5', '9'.repeat(17)];
  expect(refused.filter((text) => requiredJobLength(text) !== null)).toEqual([]);
});

const after = (value: number): EndCondition => ({ type: 'after_visits', value });

test.each([
  ['a later limit goes on counting', { visit_number: 5, end_after_visits: 6 }, after(8), 5],
  ['the same limit, too', { visit_number: 5, end_after_visits: 5 }, after(5), 5],
  ['a limit that is reached already counts anew', { visit_number: 5, end_after_visits: 10 }, after(5), 1],
  ['the first limit starts at 1', {}, after(5), 1],
  ['no limit, no count', {}, null, null],
  [
    'a day as end keeps the place',
    { visit_number: 5 },
    { type: 'until_date', value: '2025-06-30' } as const,
    5,
  ],
])('visit number: %s', (_case, job, end, visitNumber) => {
  expect(cadenceFieldsForVisitUpdate(job, 'Weekly', end).visit_number).toBe(visitNumber);
});

test('a season keeps its end while its frequency stays', () => {
  const visit = { seasonal_plan_id: 'season', frequency: 'Weekly' } as const;
  expect(cadenceFieldsForVisitUpdate(visit, 'Weekly', null)).toEqual({});
  expect(cadenceFieldsForVisitUpdate(visit, 'Fortnightly', null)).toHaveProperty('end_on_date', null);
});

test('a limit of visits hides an older last day', () => {
  expect(endConditionFromJob({ end_after_visits: 3, end_on_date: '2025-06-30' })).toEqual(after(3));
  expect(endConditionFromJob({ end_after_visits: 0, end_on_date: '2025-06-30' })?.type).toBe('until_date');
});

test('a moved visit keeps its length, or gets the typed one', () => {
  expect(rescheduledVisitLength(60, 90)).toBe(60);
  expect(rescheduledVisitLength(null, 90)).toBe(90);
  expect(rescheduledVisitLength(0, 0)).toBeNull();
});

const mowing = { service_type: 'Mowing', price: 55, duration_minutes: 40 };

test.each([
  ['without its extras', { extra_items: [{ price: 14.9 }, { price: '0.2' }] }, 39.9],
  ['in other capitals', { service_type: ' mowing', unit_line_items: [] }, 55],
  ['none after another service', { service_type: 'Hedging' }, undefined],
  ['none without a length', { duration_minutes: 0 }, undefined],
  ['none by units', { unit_line_items: [{ quantity: 2 }] }, undefined],
  ['none with an extra of unknown price', { extra_items: [{ price: ' ' }] }, undefined],
  ['none when extras cost more than all', { extra_items: [{ price: 56 }] }, undefined],
])('the usual service: %s', (_case, newest, price) => {
  expect(bookingUsualService(false, [{ ...mowing, ...newest }, mowing])?.price).toBe(price);
  expect(bookingUsualService(true, [{ ...mowing, ...newest }, mowing])).toBeNull();
});
