import { HOUR_MS, type ShiftHours } from './crewShiftHours';
import type { PayRates, TeamMember } from '@/core/teamDirectory';
import type { CrewTimes } from './crewTimes';
import { t } from '@/i18n/messages';
import { sumOfPrices } from '@/jobs/prices';
import { isToDo } from '@/jobs/status';
import { payOfDay, shiftOfJobs } from '../../supabase/functions/_shared/hours/sections';
import type { HomeJob } from '@/run/home/types';
import { isInFilter } from '@/scheduling/runLead';

/** What is known of the team apart from its jobs. */
export interface Team {
  directory: ReadonlyMap<string, Pick<TeamMember, 'role' | 'color'>>;
  /** Empty for a viewer who may not see pay. */
  rates: PayRates;
  shiftHours: ShiftHours;
  formerStays: CrewTimes['formerStays'];
  clockedOn: ReadonlySet<string>;
}

interface Person {
  /** Null stands for the unassigned jobs. */
  id: string | null;
  name: string;
}

export type CrewCardRow = ReturnType<typeof cardRow>;

/** The field crew, and all others with a part in these jobs. */
const crewRoster = (
  names: ReadonlyMap<string, string>,
  directory: Team['directory'],
  jobs: readonly Pick<HomeJob, 'assigned_to' | 'helper_id'>[],
): { id: string; name: string }[] =>
  [...names]
    .filter(([id]) => directory.get(id)?.role === 'operator' || jobs.some((job) => isInFilter(job, id)))
    .map(([id, name]) => ({ id, name }));

const pendingReassignIds = (jobs: readonly Pick<HomeJob, 'id' | 'status' | 'archived'>[]): string[] =>
  jobs.filter(({ status, archived }) => status === 'pending' && !archived).map(({ id }) => id);

/** The jobs of a day: with skipped visits, but without those washed out by rain. */
export const crewJobsOn = (jobs: readonly HomeJob[], date: string): HomeJob[] =>
  jobs.filter((job) => job.scheduled_date === date && job.status !== 'washed_out');

export function crewRows(
  shown: readonly HomeJob[],
  date: string,
  names: ReadonlyMap<string, string>,
  team: Team,
): CrewCardRow[] {
  const jobs = crewJobsOn(shown, date);
  const people: Person[] = crewRoster(names, team.directory, jobs);
  if (jobs.some((job) => !job.assigned_to)) people.push({ id: null, name: t('home.unassigned') });
  return (
    people
      .map((person) => cardRow(person, jobs, team))
      // While work is left, members without jobs are shown too, as they can be given some.
      .filter((row) => row.hasPart || jobs.some(isToDo))
  );
}

function cardRow({ id, name }: Person, jobs: readonly HomeJob[], team: Team) {
  const { credited, own, ...work } = workOf(id, jobs, team);
  const skipped = credited.filter(({ status }) => status === 'skipped').length;
  const pendingIds = pendingReassignIds(own);
  const key = id ?? '';
  return {
    ...work,
    id,
    name,
    color: team.directory.get(key)?.color ?? null,
    skipped,
    pendingDisplay: credited.filter(isToDo).length,
    pendingIds,
    pending: pendingIds.length,
    creditedVisits: credited.length,
    total: credited.length - skipped,
    live: team.clockedOn.has(key),
  };
}

/**
 * A job counts in its helper's progress, but not in their earnings and hours. So somebody who only helped, and forgot
 * to clock on, has no hours. `crewDayRows` then sets `missing`.
 */
export function workOf(
  id: string | null,
  jobs: readonly HomeJob[],
  { rates, shiftHours: clockedHours, formerStays }: Pick<Team, 'rates' | 'shiftHours' | 'formerStays'>,
) {
  const credited = jobs.filter((job) => isInFilter(job, id));
  const own = credited.filter((job) => (job.assigned_to || null) === id);
  const earned = sumOfPrices(
    own.filter((job) => job.status === 'completed' && job.payment_status !== 'prepaid'),
  );
  const clocked = clockedHours.get(id ?? '');
  const stays = formerStays.filter(({ assigned_to }) => assigned_to === id);
  const shiftHours = clocked ?? hoursOnJobs([...own, ...stays]);
  const cost = payOfDay(shiftHours, rates.get(id ?? '') ?? null);
  return {
    credited,
    own,
    /** Whether the person has a job that day, helps at one, or worked at one that was moved or given away */
    hasPart: credited.length + stays.length > 0,
    done: credited.filter(({ status }) => status === 'completed').length,
    earned,
    shiftHours,
    margin: cost === null ? null : earned - cost,
    derived: shiftHours !== null && clocked === undefined,
  };
}

function hoursOnJobs(jobs: Parameters<typeof shiftOfJobs>[0]): number | null {
  const span = shiftOfJobs(jobs);
  return span && (span.end - span.start) / HOUR_MS;
}
