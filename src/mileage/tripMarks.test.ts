/*
 * Runs `tripMarks` over a table of trips and compares the tags, the edge and whether a swipe can
 * approve the trip. The cases change fields of a trip dated one day before `asOf`, which still
 * waits for approval if nothing else is set.
 */
import { expect, test } from 'vitest';
import type { MileageTrip } from '@/utils/mileage/records';
import { people } from '../../tests/support/people';
import { aTrip } from '../../tests/support/records';
import { tripMarks, type TripViewer } from './tripMarks';

const confirmed_at = '2026-03-02T08:00:00+00:00';

const owner: TripViewer = {
  country: 'AU',
  manage: true,
  inLog: ({ driver_id }) => driver_id === people.owner.id,
  asOf: '2026-03-10',
};
/**
 * Without `manage` the count state stays null, so this viewer gets no counted or held tag although
 * every trip is in the log.
 */
const crew: TripViewer = { ...owner, manage: false, inLog: () => true };

type Expected = [tags: string, edge: 'danger' | 'warning' | null, canApprove: boolean];

// Tags are listed in the order of the table in `tripMarks`. A trip of 2026-03-03 is seven days old
// on `asOf` and counts without approval. The outdated trip lacks a distance too, but `stale` keeps
// its edge from turning to danger.
test.each<[string, Partial<MileageTrip>, TripViewer, Expected]>([
  ['recent: it waits, and only the swipe shows it', {}, owner, ['', null, true]],
  ['a week old', { trip_date: '2026-03-03' }, owner, ['counted', null, false]],
  ['approved', { confirmed_at }, owner, ['countedByYou', null, false]],
  ['edited by hand', { edited: true }, owner, ['edited countedByYou', null, false]],
  ['added by hand, and edited', { source: 'manual', edited: true }, owner, ['edited counted', null, false]],
  ['held back', { missed_fence: true }, owner, ['held', 'warning', true]],
  [
    'recorded too long',
    { method: 'recorded', recorded_flag: 'over' },
    owner,
    ['recordedOver held', 'warning', true],
  ],
  ['no distance', { miles_counted: null }, owner, ['needKm', 'danger', false]],
  [
    'no distance in miles',
    { miles_counted: null },
    { ...owner, country: 'US' },
    ['needMiles', 'danger', false],
  ],
  ['outdated', { stale: true, miles_counted: null, confirmed_at }, owner, ['needKm stale', null, false]],
  ['not business', { classification: 'commuting' }, owner, ['commuting', null, false]],
  [
    'in a car of the crew',
    { driver_id: people.crew.id, missed_fence: true },
    owner,
    ['crewOwn', null, false],
  ],
  ['held back, for who drove it', { missed_fence: true }, crew, ['', null, false]],
  ['counted, for who drove it', { trip_date: '2026-03-03' }, crew, ['', null, false]],
])('%s', (_case, fields, viewer, [tags, edge, canApprove]) => {
  const marks = tripMarks(aTrip({ trip_date: '2026-03-09', ...fields }), viewer);
  // Shortens 'mileage.countedByYouTag' to 'countedByYou'. A trip without tags gives an empty text.
  expect(marks.tags.map(({ key }) => key.replace(/^mileage\.(.*)Tag$/, '$1')).join(' ')).toBe(tags);
  expect(marks).toMatchObject({ edge, canApprove });
});
