import { parseFixedTime } from '@/core/clock';
import { isProtectedWork } from '../runStops';
import type { RunDiagnostic } from '../runTimes';
import { withSlack, type TimesCalculator } from './lockPlan';
import type { SharedRouteRow } from './types';

/** A worker's id, or "" for unassigned jobs */
export type PersonId = string;

/** Whose route a job lies on */
export const peopleOf = ({ assigned_to, helper_id }: SharedRouteRow): PersonId[] =>
  helper_id ? [assigned_to || '', helper_id] : [assigned_to || ''];

interface Timing {
  /** When the person's last job ends */
  finish: number;
  missedLocks: string[];
  /** What is wrong, and by how many minutes */
  problems: Map<string, number>;
  clashes: boolean;
}

/**
 * Checks what a new order of the day does to each person. `jobs` is the day as it was; an order is a list of
 * their ids.
 */
export function makeOrderChecks(
  jobs: readonly SharedRouteRow[],
  calc: TimesCalculator,
  nowMinutes?: number | null,
) {
  const jobById = new Map(jobs.map((job) => [job.id, job]));
  const lockOf = (id: string) => parseFixedTime(jobById.get(id)?.fixed_start_time);
  const isLockAhead = (id: string) => (lockOf(id) ?? -1) >= (nowMinutes ?? 0);
  // A locked job that is overdue is timed like any other job.
  const timedById = new Map(
    jobs.map((job) => [
      job.id,
      isProtectedWork(job) || isLockAhead(job.id) ? job : { ...job, fixed_start_time: null },
    ]),
  );
  const timings = new Map<string, Timing>();

  /** Cached: the search tries many orders, and each changes few people's runs. */
  function timingOf(order: readonly string[], person: PersonId): Timing {
    const theirs = order
      .map((id) => timedById.get(id)!)
      .filter((job) => job.status !== 'skipped' && peopleOf(job).includes(person));
    // Begun and finished work comes first, wherever the list has it.
    const rows = [...theirs.filter(isProtectedWork), ...theirs.filter((job) => !isProtectedWork(job))];
    const key = [person, ...rows.map(({ id }) => id)].join();
    const timing = timings.get(key) ?? time(rows);
    timings.set(key, timing);
    return timing;
  }

  function time(rows: SharedRouteRow[]): Timing {
    const timed = calc(rows);
    const withMargin = calc(rows.map((row) => (isLockAhead(row.id) ? withSlack(row) : row)));
    const [plain, margin] = [timed, withMargin].map((run) =>
      run.flatMap(({ diagnostics }) => diagnostics).filter(matters),
    ) as [RunDiagnostic[], RunDiagnostic[]];
    const entry = (variant: string, { code, jobId, anchorId = '', minutes }: RunDiagnostic) =>
      [[variant, code, jobId, anchorId].join(), minutes] as const;
    return {
      finish: Math.max(0, ...timed.map(({ end_min }) => end_min)),
      missedLocks: plain.filter(({ code }) => code === 'cannot_reach_pin').map(anchorOf),
      problems: new Map([
        ...plain.map((problem) => entry('plain', problem)),
        ...margin.map((problem) => entry('margin', problem)),
      ]),
      clashes: plain.some(({ code, jobId }) => code !== 'past_time' || lockOf(jobId) === null),
    };
  }

  const anchorOf = ({ anchorId, jobId }: RunDiagnostic) => anchorId ?? jobId;
  const matters = (problem: RunDiagnostic) =>
    problem.code === 'cannot_reach_pin'
      ? isLockAhead(anchorOf(problem))
      : problem.code === 'before_workday' || problem.code === 'past_time';

  /**
   * Returns a function that accepts an order if no problem is new or worse. For people with a lock and no clash, it
   * also rejects an order in which they finish more than a minute later than in the original or any accepted order.
   */
  function makeFeasibilityTest(): (order: readonly string[]) => boolean {
    const loaded = jobs.map(({ id }) => id);
    const people = [...new Set(jobs.flatMap(peopleOf))].map((person) => {
      const before = timingOf(loaded, person);
      const hasLock = jobs.some(
        (job) => job.status !== 'skipped' && lockOf(job.id) !== null && peopleOf(job).includes(person),
      );
      return { person, before, hasLock, latest: hasLock && !before.clashes ? before.finish + 1 : Infinity };
    });
    return (order) => {
      const after = people.map((one) => ({ one, timing: timingOf(order, one.person) }));
      const isSound = after.every(
        ({ one, timing }) =>
          timing.finish <= one.latest &&
          [...timing.problems].every(
            ([problem, minutes]) => minutes <= (one.before.problems.get(problem) ?? -1),
          ),
      );
      if (!isSound) return false;
      for (const { one, timing } of after)
        if (one.hasLock && !timing.clashes) one.latest = Math.min(one.latest, timing.finish + 1);
      return true;
    };
  }

  return {
    /** The locks ahead for which the person would be late */
    missedLocks: (order: readonly string[], person: PersonId) => timingOf(order, person).missedLocks,
    /** How much earlier people finish than in the original order, added up */
    minutesSaved(order: readonly string[]): number {
      const loaded = jobs.map(({ id }) => id);
      const saved = [...new Set(jobs.flatMap(peopleOf))].map(
        (person) => timingOf(loaded, person).finish - timingOf(order, person).finish,
      );
      return saved.reduce((sum, minutes) => sum + minutes, 0);
    },
    makeFeasibilityTest,
  };
}
