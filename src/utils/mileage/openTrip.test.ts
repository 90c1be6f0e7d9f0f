import { expect, test } from 'vitest';
import type { LocationFix } from './geo';
import { applyFence, applyFixes, applyResume, type OpenTrip, type TripStep } from './openTrip';
import { stoppedForStillness } from './recorderRules';

const MINUTE = 60_000;
const START = Date.parse('2025-04-10T08:00:00Z');
const at = (minutes: number) => START + minutes * MINUTE;
const spot = { lat: -27.5, lng: 153 };

/** Records drives from the phone's reports. Times are in minutes. */
function record({ canOpen = true } = {}) {
  let open: OpenTrip | null = null;
  const legs: string[] = [];
  const stops: number[][] = [];
  const take = (step: TripStep) => {
    open = step.open;
    legs.push(
      ...step.closed.map(
        ({ fromRef, toRef, startedAt, endedAt, points }) =>
          `${fromRef} ${(startedAt - START) / MINUTE} - ${toRef} ${(endedAt - START) / MINUTE}, ${points.length} fixes`,
      ),
    );
    stops.push(
      ...step.stops.map((stop) => [(stop.startedAt - START) / MINUTE, (stop.endedAt - START) / MINUTE]),
    );
    return step;
  };
  const cross = (type: 'enter' | 'exit', ref: string, minutes: number, date = '2025-04-10') =>
    take(
      applyFence(
        open,
        { kind: ref === 'start' ? 'start' : 'job', ref, type, atMs: at(minutes), date },
        canOpen,
      ),
    );
  return {
    legs,
    stops,
    trip: () => open,
    enter: (ref: string, minutes: number, date?: string) => cross('enter', ref, minutes, date),
    exit: (ref: string, minutes: number, date?: string) => cross('exit', ref, minutes, date),
    /** `now` is when the app hears of the fixes. */
    fixes(minutes: number[], now = minutes.at(-1)!) {
      const fixes = minutes.map((each): LocationFix => ({ ...spot, accuracy: 5, timestamp: at(each) }));
      return take(applyFixes(open, fixes, at(now), stoppedForStillness, spot));
    },
    resume: (minutes: number) => take(applyResume(open, at(minutes))),
    disallow: () => void (canOpen = false),
  };
}

test('a run becomes its legs, each up to the moment of arrival', () => {
  const run = record();
  expect(run.exit('start', 0).opened).toBe(true);
  run.fixes([1, 2, 4.9, 5.5]);
  run.enter('a', 5);
  run.fixes([], 7.9);
  expect(run.legs).toEqual([]);
  expect(run.exit('a', 8)).toMatchObject({ opened: true, open: { fromRef: 'a', startedAt: at(8) } });
  run.fixes([9, 10]);
  run.enter('start', 12);
  expect(run.fixes([], 14.9).stop).toBe(false);
  expect(run.fixes([], 15)).toMatchObject({ stop: true, open: null });
  expect(run.legs).toEqual(['start 0 - a 5, 3 fixes', 'a 8 - end 12, 2 fixes']);
});

test.each([
  ['within four minutes continues the visit', 11, 'start 0 - a 5, 0 fixes'],
  ['later is another visit', 11 + 1 / MINUTE, `start 0 - a ${11 + 1 / MINUTE}, 0 fixes`],
])('after a stay of two minutes, coming back %s', (_case, back, leg) => {
  const run = record();
  run.exit('start', 0);
  run.enter('a', 5);
  expect(run.exit('a', 7).opened).toBe(false);
  run.enter('a', back);
  run.exit('a', 20);
  expect(run.legs).toEqual([leg]);
});

test('a place that was only driven past is none', () => {
  const run = record();
  run.exit('start', 0);
  run.enter('a', 5);
  run.exit('a', 6);
  run.enter('b', 8);
  run.exit('b', 20);
  expect(run.legs).toEqual(['start 0 - b 8, 0 fixes']);
});

test('who comes straight back has not driven', () => {
  const run = record();
  run.exit('start', 0);
  expect(run.enter('start', 4)).toMatchObject({ open: null, closed: [] });
  run.exit('start', 10);
  run.enter('start', 15);
  run.exit('start', 30);
  expect(run.legs).toEqual(['start 10 - end 15, 0 fixes']);
});

test('leaving a fence that was never entered', () => {
  const run = record();
  run.exit('start', 0);
  expect(run.exit('a', 2.9)).toMatchObject({ opened: false, open: { fromRef: 'start' } });
  expect(run.exit('a', 3)).toMatchObject({ opened: true, open: { fromRef: 'a' }, closed: [] });
  run.enter('b', 10);
  const before = run.trip();
  expect(run.exit('c', 11)).toMatchObject({ ignored: 'orphan_exit', open: before });
});

test('without leave to record, a drive still ends but none begins', () => {
  const run = record();
  run.exit('start', 0);
  run.enter('a', 5);
  run.disallow();
  expect(run.exit('a', 30)).toMatchObject({ open: null, opened: false });
  expect(run.exit('a', 60).open).toBeNull();
  expect(run.legs).toEqual(['start 0 - a 5, 0 fixes']);
});

test('a drive of four hours still counts when its fence tells so', () => {
  const arrived = (minutes: number) => {
    const run = record();
    run.exit('start', 0);
    run.enter('a', minutes);
    return run;
  };
  const run = arrived(240);
  run.exit('a', 243);
  expect(run.legs).toEqual(['start 0 - a 240, 0 fixes']);
  expect(arrived(240).fixes([243])).toMatchObject({ open: null, closed: [], stop: true });
  expect(arrived(240 + 1 / MINUTE).trip()).toBeNull();
});

test('a pause of ten minutes is a stop, which leaves with its drive', () => {
  const run = record();
  run.exit('start', 0);
  run.fixes([1, 2]);
  expect(run.fixes([], 6.9).stop).toBe(false);
  expect(run.fixes([], 7)).toMatchObject({
    stop: true,
    open: { paused: true, pause: { ...spot, since: at(2) } },
  });
  expect(run.resume(11.9)).toMatchObject({ resume: true, open: { paused: false, movedAt: at(11.9) } });
  expect(run.trip()?.stops ?? []).toEqual([]);

  run.fixes([], 17);
  run.resume(21.9);
  expect(run.stops).toEqual([]);
  run.enter('a', 30);
  run.exit('a', 40);
  expect(run.stops).toEqual([[11.9, 21.9]]);
});

test('a drive has at most 20 stops, and says how many more there were', () => {
  const run = record();
  run.exit('start', 0);
  for (let stop = 0; stop < 21; stop += 1) {
    run.fixes([], stop * 10 + 5);
    run.resume(stop * 10 + 10);
  }
  run.enter('a', 211);
  expect(run.exit('a', 220)).toMatchObject({ stopsDropped: 1 });
  expect(run.stops).toHaveLength(20);
});

test('however a drive is dropped, its stops are kept', () => {
  const withStop = () => {
    const run = record();
    run.exit('start', 0);
    run.fixes([1], 6);
    run.resume(20);
    return run;
  };
  const tooLong = withStop();
  expect(tooLong.fixes([241]).stop).toBe(true);
  const stoodForHours = withStop();
  stoodForHours.fixes([], 25);
  expect(stoodForHours.resume(241)).toMatchObject({ open: null, resume: false });
  const nextDay = withStop();
  expect(nextDay.exit('start', 60, '2025-04-11')).toMatchObject({
    opened: true,
    open: { date: '2025-04-11' },
  });

  expect(tooLong.stops).toEqual([[1, 20]]);
  expect(stoodForHours.stops).toEqual([
    [1, 20],
    [20, 241],
  ]);
  expect(nextDay.stops).toEqual([[1, 20]]);
  expect([tooLong, stoodForHours, nextDay].flatMap(({ legs }) => legs)).toEqual([]);
});
