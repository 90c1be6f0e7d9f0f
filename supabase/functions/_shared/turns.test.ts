/*
 * Runs `takeTurns` against a test database and checks the order in which things are served, when a
 * run ends early and how long a failed thing must wait. `serve` does one run and returns the names
 * in the order they were started. Setbacks stay in the database between the runs of one test, and
 * some tests rely on that.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { createClient } from '@supabase/supabase-js';
import { beforeEach, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { NoAnswer, takeTurns } from './turns.ts';

const backend = freshBackend();
beforeEach(async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Ids repeat from test to test, so a setback left over would move its thing to the end of the
  // next test's run.
  await backend.regions.AU.db.query('truncate queues, setbacks');
});

/** "a1" is the first thing of business a. */
const thing = (name: string) => ({
  id: `00000000-0000-4000-8000-0000000000${name}`,
  user_id: name[0]!,
  name,
});
type Thing = ReturnType<typeof thing>;

/**
 * A name is noted before its work starts, so failed things are listed too. `hasRoom` is always
 * true here: a run ends only when its things run out or `takeTurns` stops it.
 */
async function serve(names: string[], work: (item: Thing) => Promise<'stop' | void>, atOnce = 1) {
  const { url, keys } = backend.regions.AU;
  const server = createClient(url, keys.serviceRoleKey);
  const served: string[] = [];
  const run = { server, hasRoom: () => true };
  await takeTurns(run, { kind: 'thing', atOnce }, names.map(thing), (item) => {
    served.push(item.name);
    return work(item);
  });
  return served.join(' ');
}

test('a business with much to do lets the others have their turns', async () => {
  const served = await serve(['a1', 'a2', 'a3', 'b1', 'c1', 'c2'], async () => {});
  // The first three go side by side, so either a or c can be ready first.
  expect(served).toMatch(/^a1 b1 c1 (a2 c2|c2 a2) a3$/);
});

test("side by side, one business's things still go one after another", async () => {
  let running: string[] = [];
  await serve(
    ['a1', 'a2', 'b1', 'b2'],
    async ({ user_id }) => {
      expect(running).not.toContain(user_id);
      running.push(user_id);
      await sleep(5);
      running = running.filter((other) => other !== user_id);
    },
    4,
  );
});

const MANY = ['a1', 'a2', 'a3', 'a4', 'b1', 'b2', 'b3', 'c1', 'd1'];

// The first three start side by side, so c1 is already under way when b1 says "stop".
test('nothing more is tried once all would fail', async () => {
  expect(await serve(MANY, async ({ name }) => (name === 'b1' ? 'stop' : undefined))).toBe('a1 b1 c1');
});

test('when a service answers nobody, a run tries three things', async () => {
  expect(await serve(MANY, () => Promise.reject(new NoAnswer()))).toBe('a1 b1 c1');
});

// The first run notes setbacks for a1, b1 and c1 and ends there. The second sorts them behind d1
// and e1, which had no try yet.
test('things that never get an answer are tried last in the next run', async () => {
  const work = ({ user_id }: Thing) =>
    'abc'.includes(user_id) ? Promise.reject(new NoAnswer()) : Promise.resolve();
  expect(await serve(['a1', 'b1', 'c1', 'd1', 'e1'], work)).toBe('a1 b1 c1');
  expect(await serve(['a1', 'b1', 'c1', 'd1', 'e1'], work)).toMatch(/^d1 e1/);
});

// Only a `NoAnswer` counts towards an outage, so all nine things are tried.
test('things that fail by themselves end no run', async () => {
  const served = await serve(MANY, () => Promise.reject(new Error()));
  expect(served.split(' ')).toHaveLength(MANY.length);
});

test('while one thing takes long, the others go on', async () => {
  let isLastDone = false;
  let hasSeenLast = false;
  await serve(
    MANY,
    async ({ name }) => {
      // d1 holds one of the two places until b3 is done, which the other place must reach
      // meanwhile. If it didn't, `waitUntil` would throw, `takeTurns` would catch that, and
      // `hasSeenLast` would stay false.
      if (name === 'd1') hasSeenLast = await vi.waitUntil(() => isLastDone);
      isLastDone ||= name === 'b3';
    },
    2,
  );
  expect(hasSeenLast).toBe(true);
});

// Each success of another business sets the count of unanswered things back to 0, so those of a
// don't reach three while the others still have work.
test('a business whose things never get an answer keeps nobody from their turns', async () => {
  const served = await serve(MANY, async ({ user_id }) => {
    if (user_id === 'a') throw new NoAnswer();
  });
  expect(served.split(' ')).toEqual(expect.arrayContaining(['b1', 'b2', 'b3', 'c1', 'd1']));
});

test('what fails holds up nothing, and waits longer each time, but for minutes only', async () => {
  const { db } = backend.regions.AU;
  const { id } = thing('a1');
  const mayTry = async () => (await db.query(`select private.may_try('thing', $1) as may`, [id])).rows[0].may;
  // Moves both times back instead of waiting, so that the database takes the minutes for past.
  const pass = (minutes: number) =>
    db.query(
      `update setbacks set since = since - $1 * interval '1 minute', tried_at = tried_at - $1 * interval '1 minute'`,
      [minutes],
    );
  const waits: number[] = [];
  for (let round = 0; round < 7; round++) {
    // `takeTurns` itself doesn't ask `may_try`, so a1 is tried and fails in each round. a2 is of
    // the same business and must still be served.
    expect(
      await serve(['a1', 'a2'], ({ name }) =>
        name === 'a1' ? Promise.reject(new Error('no')) : Promise.resolve(),
      ),
    ).toContain('a2');
    let minutes = 0;
    // Counts the minutes until a1 may be tried again.
    for (; !(await mayTry()); minutes++) await pass(1);
    waits.push(minutes);
  }
  // The fourth wait is 4 minutes, or 8 on a slow machine.
  expect([waits[0], waits[3]! > 3, waits[6]]).toEqual([1, true, 10]);
});
