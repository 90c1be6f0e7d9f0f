import { expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend';
import { freshPhone } from '../../../tests/support/freshPhone';
import { people } from '../../../tests/support/people';
import { cacheLocalTimeEntry } from './caches';
import { getQueue } from './queue';
import { syncOfflineActions } from './replay';
import { clockInOffline, clockOutOffline } from './writers';

const backend = freshBackend();
const phone = freshPhone(backend);

const CLOCK_OUT = { path: /crew_clock_out/ };

let days = 0;
/** A shift from seven in the morning, on a day of its own. */
function aShift() {
  days += 1;
  const scheduled_date = `2030-03-${String(days).padStart(2, '0')}`;
  return {
    id: crypto.randomUUID(),
    business_id: people.owner.id,
    user_id: people.crew.id,
    scheduled_date,
    clock_in: `${scheduled_date}T07:00:00+00:00`,
    source: 'crew' as const,
  };
}
async function read(day: string) {
  const { rows } = await backend.regions.AU.db.query(
    'select row_to_json(e) as entry from time_entries e where scheduled_date = $1',
    [day],
  );
  return rows.map(({ entry }) => entry);
}

test.each([
  ['both are sent', undefined],
  ['the answer to the clock-in is lost', { method: 'POST', path: '/rest/v1/time_entries' }],
  ['the answer to the clock-out is lost', CLOCK_OUT],
] as const)('a shift is there once, with its end: %s', async (_case, lost) => {
  await phone.signIn('crew');
  const shift = aShift();
  const end = `${shift.scheduled_date}T15:00:00+00:00`;
  await clockInOffline(shift);
  await clockOutOffline(shift.id, end, shift.scheduled_date);
  if (lost) backend.faults.next(lost, 'lost-answer');
  await syncOfflineActions();
  await syncOfflineActions();
  expect(await read(shift.scheduled_date)).toMatchObject([{ ...shift, clock_out: end }]);
  expect(await getQueue()).toEqual([]);
});

test.each([
  ['the automatic clock has begun since begins when the member clocked in', 'auto', '07:00'],
  ['the member has begun on another phone since begins when they first clocked in', 'crew', '07:00'],
  ['the owner has typed since stays', 'manual', '07:40'],
] as const)('a shift that %s', async (_case, source, start) => {
  await phone.signIn('crew');
  const scheduled_date = '2025-03-03';
  const shift = { ...aShift(), scheduled_date, clock_in: `${scheduled_date}T07:00:00+00:00` };
  const begun = { ...shift, id: crypto.randomUUID(), clock_in: `${scheduled_date}T07:40:00+00:00`, source };
  await backend.regions.AU.db.query('delete from time_entries where scheduled_date = $1', [scheduled_date]);
  await clockInOffline(shift);
  await backend.insert('time_entries', [begun]);
  expect(await syncOfflineActions()).toBe(1);
  const clock_in = `${scheduled_date}T${start}:00+00:00`;
  expect(await read(scheduled_date)).toMatchObject([{ id: begun.id, clock_in, clock_out: null, source }]);
});

test.each([
  [
    'is kept on the phone',
    (shift: ReturnType<typeof aShift>) => cacheLocalTimeEntry(people.crew.id, shift.scheduled_date, shift),
  ],
  ['only the backend knows', () => {}],
] as const)('a clock-out without its day ends the shift that %s', async (_case, prepare) => {
  await phone.signIn('crew');
  const shift = aShift();
  await backend.insert('time_entries', [shift]);
  await prepare(shift);
  const end = `${shift.scheduled_date}T15:00:00+00:00`;
  await clockOutOffline(shift.id, end);
  expect(await syncOfflineActions()).toBe(1);
  expect(await read(shift.scheduled_date)).toMatchObject([{ clock_out: end }]);
});

test('a clock-out of an unknown shift ends the one that was open then, if any', async () => {
  await phone.signIn('crew');
  const shift = aShift();
  await backend.insert('time_entries', [shift]);
  const end = `${shift.scheduled_date}T15:00:00+00:00`;
  await clockOutOffline(crypto.randomUUID(), end);
  await clockOutOffline(crypto.randomUUID(), '2031-01-01T15:00:00+00:00');
  expect(await syncOfflineActions()).toBe(2);
  expect(await read(shift.scheduled_date)).toMatchObject([{ clock_out: end }]);
});

test('a clock-out waits while its member is switched off', async () => {
  await phone.signIn('crew');
  const shift = aShift();
  const end = `${shift.scheduled_date}T15:00:00+00:00`;
  await backend.insert('time_entries', [shift]);
  await clockOutOffline(shift.id, end, shift.scheduled_date);
  const switchTo = (isActive: boolean) =>
    backend.regions.AU.db.query('update business_members set is_active = $1 where user_id = $2', [
      isActive,
      shift.user_id,
    ]);
  await switchTo(false);
  for (let tries = 0; tries < 3; tries += 1) await syncOfflineActions();
  await switchTo(true);
  expect(await syncOfflineActions()).toBe(1);
  expect(await read(shift.scheduled_date)).toMatchObject([{ clock_out: end }]);
});

test('a shift that is refused for good lets the next one through', async () => {
  await phone.signIn('crew');
  const [refused, next] = [aShift(), aShift()];
  await clockInOffline({ ...refused, clock_in: next.clock_in, scheduled_date: '2020-01-01' });
  await clockInOffline(next);
  for (let tries = 0; tries < 3; tries += 1) await syncOfflineActions();
  expect(await read(next.scheduled_date)).toMatchObject([next]);
  expect(await getQueue()).toMatchObject([{ entityId: refused.id, status: 'error' }]);
});

test('a region whose database is older takes the shift too', async () => {
  await phone.signIn('owner');
  const shift = { ...aShift(), user_id: people.owner.id };
  const end = `${shift.scheduled_date}T15:00:00+00:00`;
  await clockInOffline(shift);
  await clockOutOffline(shift.id, end, shift.scheduled_date);
  const noColumn = { code: 'PGRST204', message: "Could not find the 'source' column of 'time_entries'" };
  backend.faults.next({ path: '/rest/v1/time_entries' }, { status: 400, body: noColumn });
  backend.faults.next(CLOCK_OUT, { status: 404, body: { code: 'PGRST202', message: 'No such function' } });
  expect(await syncOfflineActions()).toBe(2);
  expect(await read(shift.scheduled_date)).toMatchObject([{ clock_in: shift.clock_in, clock_out: end }]);
});
