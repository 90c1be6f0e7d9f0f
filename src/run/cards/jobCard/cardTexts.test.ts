import { afterEach, expect, test, vi } from 'vitest';
import { setCachedCountry } from '@/core/identity';
import { aRunJob } from '../../../../tests/support/runJobs.ts';
import { startText } from '../workTexts';
import { dueExtrasText, peopleOf, seriesText, travelText } from './cardTexts';
import type { RunJob } from './types';

vi.mock('@/platform/locale', () => ({ getDeviceLocales: () => [{ regionCode: 'AU' }] }));

afterEach(() => setCachedCountry(null));

const everyNth = (description: string, every_n_visits: number) => ({ description, every_n_visits });
const recurring_items = { base: {}, items: [everyNth('Blow', 1), everyNth('Edge', 2), everyNth('Feed', 4)] };

test.each<[(job: RunJob) => string | null, Partial<RunJob>, string | null]>([
  [
    travelText,
    { travel_time: 75, travel_distance_km: 12.345, from_home: true },
    '1h 15m · 12.3 km from home',
  ],
  [travelText, { travel_time: 119.6, travel_distance_km: 90 }, '2h · 90.0 km from last job'],
  [travelText, { travel_time: 0.4, travel_distance_km: 0.1 }, '0.1 km from last job'],
  [travelText, { travel_time: 10, travel_distance_km: null }, null],
  [startText, {}, '~ 09:15'],
  [startText, { fixed_start_time: '14:30:00' }, '2:30 pm'],
  [startText, { calculated_window: '~ --:-- - --:--' }, null],
  [seriesText, { visit_number: 4, end_after_visits: 10, end_on_date: '2025-03-14' }, 'Visit 4 of 10'],
  [seriesText, { end_on_date: '2025-03-14' }, 'Until 03/14'],
  [seriesText, { end_on_date: '2025-03-14', seasonal_plan_id: 'plan' }, null],
  [dueExtrasText, { recurring_items }, 'This visit: Edge + 1 more'],
  [dueExtrasText, { recurring_items, visit_number: 2 }, null],
  [dueExtrasText, { recurring_items, visit_number: 3 }, 'This visit: Edge'],
])('%o of %j is %s', (textOf, fields, text) => {
  expect(textOf(aRunJob(fields))).toBe(text);
});

test.each([
  ['AU', 'Until 04/03'],
  ['GB', 'Until 04/03'],
  ['US', 'Until 03/04'],
])('in %s a series that ends on 4 March reads "%s"', (country, text) => {
  setCachedCountry(country);
  expect(seriesText(aRunJob({ end_on_date: '2025-03-04' }))).toBe(text);
});

test('somebody who is both assignee and helper is shown once', () => {
  const job = aRunJob({ assigned_to: 'tom', assigned_to_name: 'Tom', helper_id: 'tom', helper_name: 'Tom' });
  expect(peopleOf(job)).toEqual([{ name: 'Tom', color: null }]);
});
