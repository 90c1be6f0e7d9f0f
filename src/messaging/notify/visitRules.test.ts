import { expect, test } from 'vitest';
import { aNotifyVisit } from '../../../tests/support/notify.ts';
import { nowIn } from '@/core/clock';
import {
  businessZoneFor,
  groupByDay,
  matchesSearch,
  messagesFor,
  planVisits,
  reachFor,
  shortAddress,
  sortClients,
  sortVisits,
} from './visitRules';

const TOMORROW = '2026-03-05';
const namesOf = (records: { name: string }[]) => records.map(({ name }) => name).join(' ');

test('visits are listed by day and time, those without a time last in the order of the run', () => {
  const visits = [
    aNotifyVisit({ name: 'Friday', date: '2026-03-06', eta: '07:00' }),
    aNotifyVisit({ name: 'third', runOrder: 2 }),
    aNotifyVisit({ name: 'Zoe', runOrder: 1, eta: 'soon' }),
    aNotifyVisit({ name: 'eva', runOrder: 1 }),
    aNotifyVisit({ name: '10:00', eta: '10:00' }),
    aNotifyVisit({ name: '9:05', eta: '9:05' }),
  ];
  const sorted = sortVisits(visits, 'chronological');
  expect(namesOf(sorted)).toBe('9:05 10:00 eva Zoe third Friday');
  expect(groupByDay(sorted).map(({ date, rows }) => [date, rows.length])).toEqual([
    ['2026-03-05', 5],
    ['2026-03-06', 1],
  ]);
});

test('by name, case and accents make no difference', () => {
  const visits = [
    aNotifyVisit({ name: 'Eva', service: 'later', eta: '09:00' }),
    aNotifyVisit({ name: 'Zoe' }),
    aNotifyVisit({ name: 'éva', service: 'untimed' }),
    aNotifyVisit({ name: 'EVA', service: 'first', eta: '08:00' }),
  ];
  const services = sortVisits(visits, 'az').map(({ service }) => service);
  expect(services).toEqual(['first', 'later', 'untimed', 'Lawn mowing']);
});

test('clients without a next visit come last, unless the list is by name', () => {
  const clients = [
    { ...aNotifyVisit({ name: 'Ada' }), nextVisit: null },
    { ...aNotifyVisit({ name: 'Cal' }), nextVisit: '2026-03-06' },
    { ...aNotifyVisit({ name: 'Bea' }), nextVisit: '2026-03-06' },
  ];
  expect(namesOf(sortClients(clients, 'chronological'))).toBe('Bea Cal Ada');
  expect(namesOf(sortClients(clients, 'az'))).toBe('Ada Bea Cal');
});

test('the search looks at every contact detail', () => {
  const visit = aNotifyVisit({ phone: null, address: '5 Oak Rd' });
  const found = ['', ' oak ', 'MAIL.example', 'fern', '0412'].map((text) => matchesSearch(visit, text));
  expect(found).toEqual([true, true, true, true, false]);
});

test.each([
  ['5 Oak Rd, Enmore, NSW 2042, Australia', '5 Oak Rd, Enmore'],
  ['5 Oak Rd, Enmore, UK', '5 Oak Rd, Enmore'],
  ['5 Oak Rd, Australia', '5 Oak Rd, Australia'],
  [' , ,', null],
  [null, null],
])('%j is shortened to %j', (address, expected) => expect(shortAddress(address)).toBe(expected));

test('"Coming tomorrow" is offered only when every ticked visit is tomorrow', () => {
  const visit = aNotifyVisit({ date: TOMORROW });
  expect(messagesFor([visit], TOMORROW, false)).toEqual(['booking', 'reschedule', 'dayBefore', 'own']);
  for (const selected of [[], [visit, aNotifyVisit({ date: '2026-03-06' })]]) {
    expect(messagesFor(selected, TOMORROW, false)).toEqual(['booking', 'reschedule', 'own']);
  }
  expect(messagesFor([visit], TOMORROW, true)).toEqual(['own']);
});

test.each([
  ['email', 'booking', ['Ada', 'Bea']],
  ['email', 'own', ['Ada', 'Bea', 'Cal']],
  ['sms', 'own', ['Bea', 'Cal']],
  ['both', 'booking', ['Bea']],
  ['both', 'own', ['Bea', 'Cal']],
] as const)(
  "by %s, %s doesn't reach who has another contact or has unsubscribed",
  (channel, kind, missing) => {
    const visits = [
      aNotifyVisit({ name: 'Ada', siteEmail: true }),
      aNotifyVisit({ name: 'Bea', siteEmail: true, phone: ' ' }),
      aNotifyVisit({ name: 'Cal', phone: null, isUnsubscribed: true }),
    ];
    expect(reachFor(visits, channel, kind)).toEqual({ reached: 3 - missing.length, missing });
  },
);

test('only booking notices wait for a time', () => {
  const zone = 'Australia/Sydney';
  const now = nowIn(zone, new Date('2026-03-04T09:00+11:00'));
  const visits = [aNotifyVisit({ jobId: 'tomorrow' }), aNotifyVisit({ jobId: 'today', date: '2026-03-04' })];
  const planned = (kind: 'booking' | 'own') => planVisits(visits, kind, 'next8', null, zone, now);
  expect(planned('booking')).toEqual([
    { jobId: 'tomorrow', at: expect.anything() },
    { jobId: 'today', refused: 'after_visit' },
  ]);
  expect(planned('own')).toEqual([
    { jobId: 'tomorrow', at: null },
    { jobId: 'today', at: null },
  ]);
});

test.each([
  ['Australia/Perth', 'US', 'Australia/Perth'],
  ['Etc/UTC', 'gb', 'Europe/London'],
  ['Mars/Olympus', 'AU', 'Australia/Sydney'],
  [null, 'NZ', 'Pacific/Auckland'],
  [null, null, 'America/New_York'],
])('a business in zone %s and country %s works in %s', (tzid, country, expected) =>
  expect(businessZoneFor(tzid, country)).toBe(expected),
);
