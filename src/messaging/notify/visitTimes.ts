import type { Row } from '@/core/database';
import { isToDo } from '@/jobs/status';
import { DEFAULT_DAY_START, minutesToTimeStr, parseFixedTime } from '@/scheduling/clock';
import type { RunEntry } from '@/scheduling/runStops';
import { calculateRunTimes } from '@/scheduling/runTimes';
import { isPlaced, type MaybePlaced } from '@/scheduling/travel';
import { isBegun } from '@/timer/steps';
import { businessClock } from '../templates/arrivalText';

export interface NotifyClientTime {
  /** "HH:MM", or null when no time can be trusted. */
  time: string | null;
  /** The visit has a fixed start. */
  exact: boolean;
}

export type TimedVisit = RunEntry & Pick<Row<'jobs'>, 'scheduled_date' | 'assigned_to'>;

const MINUTES_A_DAY = 24 * 60;

/**
 * The arrival that a notice tells, by visit id. `visits` must hold whole runs, or the times come out too early.
 * With the business's clock, a crew that is still at an earlier visit leaves it no earlier than now.
 */
export function buildNotifyClientTimes(
  visits: readonly TimedVisit[],
  startTime: string,
  home: MaybePlaced | null,
  tzid: string | null,
  clock?: ReturnType<typeof businessClock>,
): Map<string, NotifyClientTime> {
  const times = new Map<string, NotifyClientTime>();
  for (const run of runsOf(visits)) {
    const date = run[0]?.scheduled_date;
    const freeFrom = clock && clock.todayKey === date ? clock.nowMinutes : null;
    const stops = calculateRunTimes(run, startTime, null, home, { date, tzid, freeFrom });
    const isGuessed = stops.some(({ diagnostics }) =>
      diagnostics.some(({ code }) => code === 'travel_unknown'),
    );
    for (const { id, fixed_start_time, start_min } of stops) {
      const exact = parseFixedTime(fixed_start_time) !== null;
      const isKnown = (exact || !isGuessed) && start_min >= 0 && start_min < MINUTES_A_DAY;
      times.set(id, { time: isKnown ? minutesToTimeStr(Math.floor(start_min)) : null, exact });
    }
  }
  return times;
}

type RunStart = Pick<Row<'profiles'>, 'default_start_time' | 'home_lat' | 'home_lng' | 'tzid'>;

/** The same for runs that begin as the business has set it. */
export const timesFrom = (
  visits: readonly TimedVisit[],
  { default_start_time, home_lat, home_lng, tzid }: RunStart,
): Map<string, NotifyClientTime> =>
  buildNotifyClientTimes(
    visits,
    default_start_time || DEFAULT_DAY_START,
    { lat: home_lat, lng: home_lng },
    tzid,
    businessClock(tzid),
  );

/**
 * What clients can be told now. A run that is late goes on from now, and from where its crew last was; estimates
 * that are over all the same, as after a fixed start that was missed, are left out.
 */
export function timesToTell(visits: readonly TimedVisit[], profile: RunStart): Map<string, NotifyClientTime> {
  const { home_lat: lat, home_lng: lng, tzid } = profile;
  const clock = businessClock(tzid);
  const [today, now] = [clock.todayKey, minutesToTimeStr(clock.nowMinutes)];
  const planned = timesFrom(visits, profile);
  const isOverdue = (visit: TimedVisit) => !isBegun(visit) && (planned.get(visit.id)?.time ?? now) < now;
  const late = runsOf(visits.filter(({ scheduled_date }) => scheduled_date === today)).flatMap((run) => {
    const toDo = run.filter(isToDo);
    const place = lastPlaceOf(run) ?? { lat, lng };
    return toDo.some(isOverdue) ? [...buildNotifyClientTimes(toDo, now, place, tzid, clock)] : [];
  });
  const times = new Map([...planned, ...late]);

  const days = new Map(visits.map(({ id, scheduled_date }) => [id, scheduled_date]));
  return new Map(
    [...times].filter(([id, { time, exact }]) => exact || `${days.get(id)}T${time}` >= `${today}T${now}`),
  );
}

const lastPlaceOf = (run: readonly TimedVisit[]): TimedVisit | undefined =>
  run
    .filter((visit) => visit.completed_at && isPlaced(visit))
    .sort((a, b) => Date.parse(a.completed_at!) - Date.parse(b.completed_at!))
    .at(-1);

/** There is one run for each day and worker. Unassigned visits are the owner's. */
export const runKeyOf = (visit: TimedVisit): string => `${visit.scheduled_date} ${visit.assigned_to ?? ''}`;

function runsOf(visits: readonly TimedVisit[]): TimedVisit[][] {
  const runs = new Map<string, TimedVisit[]>();
  for (const visit of visits) {
    if (visit.status === 'washed_out' || visit.status === 'skipped') continue;
    const key = runKeyOf(visit);
    runs.set(key, [...(runs.get(key) ?? []), visit]);
  }
  return [...runs.values()];
}
