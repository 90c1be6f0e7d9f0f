import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { setCachedCountry } from '@/core/identity';
import { localNotifications } from '@/platform/notifications';
import { readKept } from '@/platform/simulatedPhone/kept';
import { setClock } from '../../tests/support/clock';
import { phone } from '../../tests/support/pushPhone';
import { cancelAllTaxReminders, rescheduleTaxReminders, syncTaxRemindersOnStart } from './reminders';
import { writeSetAsideLocal } from './setAsideStore';

vi.mock('@/platform/push', () => import('../../tests/support/pushPhone.ts'));

const gb = { enabled: true, country: 'GB', tzid: 'Europe/London', askPermission: false };

/** Each notice's id and time: "taxdue:GB:2027-01-29:7 2027-01-22T09:00" */
const planned = () =>
  readKept('notices').map(({ id, atMs }) => `${id} ${new Date(atMs).toISOString().slice(0, 16)}`);

beforeEach(() => {
  localStorage.clear();
  phone.reset();
});

test('two reminders come before each of the next four dates, at nine in the business’s zone', async () => {
  setClock('2027-01-20T12:00[Europe/London]');
  expect(await rescheduleTaxReminders(gb)).toBe('scheduled');
  expect(planned().toSorted()).toEqual([
    'taxdue:GB:2027-01-29:1 2027-01-28T09:00',
    'taxdue:GB:2027-01-29:7 2027-01-22T09:00',
    'taxdue:GB:2027-07-30:1 2027-07-29T08:00',
    'taxdue:GB:2027-07-30:7 2027-07-23T08:00',
    'taxdue:GB:2028-01-31:1 2028-01-30T09:00',
    'taxdue:GB:2028-01-31:7 2028-01-24T09:00',
    'taxdue:GB:2028-07-31:1 2028-07-30T08:00',
    'taxdue:GB:2028-07-31:7 2028-07-24T08:00',
  ]);
});

test.each([
  ['one of the two has passed', '2027-01-28T08:59', 7],
  ['both have passed, yet the date keeps its place', '2027-01-29T23:59', 6],
  ['no further date is known', '2028-08-01T09:00', 0],
])('%s', async (_case, now, count) => {
  setClock(`${now}[Europe/London]`);
  expect(await rescheduleTaxReminders({ ...gb, country: 'UK' })).toBe('scheduled');
  expect(planned()).toHaveLength(count);
});

test.each([
  [
    'GB',
    'taxdue:GB:2027-01-29:7',
    'Official tax date in 7 days',
    'Self Assessment deadline (HMRC): balancing payment and 1st payment on account: 31 Jan. Paying by bank transfer? It must reach HMRC by 29 Jan.',
  ],
  [
    'AU',
    'taxdue:AU:2027-03-02:1',
    'Official tax date tomorrow',
    'PAYG instalment date (ATO): 2 Mar. Check your own notice or statement.',
  ],
  [
    'US',
    'taxdue:US:2027-04-15:1',
    'Official tax date tomorrow',
    'US estimated tax payment date (IRS Form 1040-ES): Apr 15. Check your own notice or statement.',
  ],
])('the words in %s', async (country, id, title, body) => {
  setClock('2027-01-20T12:00[UTC]');
  setCachedCountry('AU');
  await rescheduleTaxReminders({ ...gb, country });
  expect(readKept('notices').find((notice) => notice.id === id)).toMatchObject({
    title,
    body,
    data: { screen: 'Tax' },
  });
});

test('a business without a zone is in that of the phone', async () => {
  setClock('2027-01-20T12:00[America/Denver]');
  await rescheduleTaxReminders({ ...gb, tzid: 'Etc/UTC' });
  expect(planned()).toContain('taxdue:GB:2027-01-29:7 2027-01-22T16:00');
});

test('switched off while a run plans, none is left', async () => {
  setClock('2027-01-20T12:00[Europe/London]');
  const other = { id: 'other', channelId: '', title: '', body: '', data: {} };
  await localNotifications.plan(other, Date.now() + 60_000);
  const runs = [rescheduleTaxReminders(gb), rescheduleTaxReminders({ ...gb, enabled: false })];
  expect(await Promise.all(runs)).toEqual(['scheduled', 'off']);
  expect(await localNotifications.plannedIds()).toEqual(['other']);

  await Promise.all([rescheduleTaxReminders(gb), cancelAllTaxReminders()]);
  expect(await localNotifications.plannedIds()).toEqual(['other']);
});

test.each([
  ['unasked', true, 'scheduled', 1],
  ['unasked', false, 'denied', 0],
  ['refused', true, 'denied', 1],
  ['refused for good', true, 'denied', 0],
] as const)('with notices %s, and asking: %s', async (permission, askPermission, expected, timesAsked) => {
  phone.permission = permission;
  expect(await rescheduleTaxReminders({ ...gb, askPermission })).toBe(expected);
  expect(phone.timesAsked).toBe(timesAsked);
});

test('a phone that can’t plan says so', async () => {
  vi.spyOn(localNotifications, 'plannedIds').mockRejectedValueOnce(new Error('no module'));
  expect(await rescheduleTaxReminders(gb)).toBe('unavailable');
});

test('at the start the reminders follow the owner’s choice', async () => {
  setClock('2027-01-20T12:00[Europe/London]');
  const owner = { businessId: 'b', userId: 'b', country: 'GB', tzid: 'Europe/London', allowed: true };
  await syncTaxRemindersOnStart(owner);
  expect(planned()).toHaveLength(0);
  await writeSetAsideLocal('b', 'b', { remindersOn: true });
  await syncTaxRemindersOnStart(owner);
  expect(planned()).toHaveLength(8);
  await syncTaxRemindersOnStart({ ...owner, country: null });
  expect(planned()).toHaveLength(8);
  await syncTaxRemindersOnStart({ ...owner, country: null, allowed: false });
  expect(planned()).toHaveLength(0);
});
