/*
 * Sends batches of events to the function as a named person or as nobody, and reads the stored
 * rows straight from the database. The tests cover sending again, events that can't be stored, and
 * the nightly deletion.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { runCronJobs } from '../../../local/scheduler.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { people, type PersonName } from '../../../tests/support/people.ts';

const backend = freshBackend();

/**
 * A refused event must not fail the whole call, so an error fails the test here and the counts are
 * left to the caller.
 */
async function send(who: PersonName | 'nobody', events: unknown[]) {
  const client = await backend.clientFor(who);
  const { data, error } = await client.functions.invoke('log-events', { body: { events } });
  expect(error).toBeNull();
  return data;
}

async function stored(id: string) {
  const { rows } = await backend.regions.AU.db.query('select body from app_events where id = $1', [id]);
  return rows.map((row) => row.body);
}

const anEvent = (fields = {}) => ({ id: randomUUID(), event_name: 'job_done', payload: null, ...fields });

test('an event is kept once, with the sender that the token names', async () => {
  // The event claims to come from somebody else. The sender in the token must win.
  const event = anEvent({ user_id: people.stranger.id });
  expect(await send('crew', [event])).toEqual({ success: true, skipped: 0 });
  // The answer got lost, so the phone sends the event again, with a newer one.
  const newer = anEvent();
  // The repeated event isn't counted as skipped, doesn't hold up the newer one, and must not
  // replace its known sender with nobody.
  expect(await send('nobody', [event, newer])).toEqual({ success: true, skipped: 0 });

  expect(await stored(event.id)).toEqual([
    { event_name: 'job_done', payload: null, user_id: people.crew.id },
  ]);
  expect(await stored(newer.id)).toMatchObject([{ user_id: null }]);
});

test('events that the database can hold never wait for others', async () => {
  // 'cut ' has four UTF-16 units and the emoji two, so the slice ends in the middle of the emoji.
  // The stray half is stored as the replacement character. Postgres can't hold the NUL either, and
  // it is dropped.
  const good = anEvent({ payload: { message: 'cut 😀'.slice(0, 5), context: 'null \0' } });
  expect(await send('nobody', [{ id: 'x' }, 'nonsense', good])).toEqual({ success: true, skipped: 2 });
  expect(await stored(good.id)).toMatchObject([{ payload: { message: 'cut \ufffd', context: 'null ' } }]);
  expect(await send('nobody', [])).toEqual({ success: true, skipped: 0 });
});

test('old events, and what the service noted of old runs, are deleted at night', async () => {
  const [old, recent] = [anEvent(), anEvent()];
  await send('nobody', [old, recent]);
  const { db } = backend.regions.AU;
  await db.query(`update app_events set created_at = now() - interval '31 days' where id = $1`, [old.id]);
  // One run ended eight days ago and one just now, so that the deletion has something to take and
  // something to leave.
  await db.query(`insert into cron.job_run_details (end_time) values (now() - interval '8 days'), (now())`);

  await runCronJobs(backend.regions.AU, new Date('2025-04-10T16:49Z'));
  expect([await stored(old.id), await stored(recent.id)]).toMatchObject([[], [{ event_name: 'job_done' }]]);
  // The query selects no columns, since the number of rows is all that matters.
  expect((await db.query('select from cron.job_run_details')).rowCount).toBe(1);
});
