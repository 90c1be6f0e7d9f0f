import { test } from 'vitest';
import { aRun, home, kmNorth } from '../../tests/support/runs.ts';
import type { RunEntry } from './runStops';
import { calculateRunTimes } from './runTimes';
import { buildQuickAddSlotOptions } from './slots';

const date = '2025-04-10';
const tzid = 'Australia/Brisbane';
const job = { id: 'new', ...kmNorth(5), duration_minutes: 30 };

/** The first half of the run is done. */
const dayOf = (count: number, last: Partial<RunEntry> = {}): RunEntry[] =>
  aRun(
    ...Array.from({ length: count }, (_, index) => ({
      ...kmNorth((index * 7) % 20),
      duration_minutes: 10,
      ...(index < count / 2 && {
        started_at: `${date}T08:00:00+10:00`,
        completed_at: `${date}T08:10:00+10:00`,
      }),
      ...(index === count - 1 && last),
    })),
  );

test.for([
  ['12 stops', dayOf(12)],
  ['12 stops, one with a locked time', dayOf(12, { fixed_start_time: '16:00' })],
  ['40 stops', dayOf(40)],
  ['40 stops, one with a locked time', dayOf(40, { fixed_start_time: '16:00' })],
] as const)('places for a job in a day of %s', async ([, run], { bench }) => {
  const timeEachPlace = () => {
    for (let index = 0; index <= run.length; index++) {
      const withJob = run.toSpliced(index, 0, job).map((stop, place) => ({ ...stop, sort_order: place + 1 }));
      calculateRunTimes(withJob, '07:30', null, home, { date, tzid });
    }
  };
  await bench.compare(
    bench('the search', () => void buildQuickAddSlotOptions(run, job, date, '07:30', home, 600, tzid)),
    bench('timing the run anew at each place', timeEachPlace),
  );
});
