import { type BusinessDayRange, getBusinessDateOffset, isoDayWeekday } from '@/core/businessDay';
import type { Database } from '@/core/database';
import { toCents } from '@/core/money';
import type { TeamMember } from '@/core/teamDirectory';
import { type ShownJob, toShownJob } from '@/jobs/cachedJobs';
import type { JobRow } from '@/jobs/job';
import { USUAL_DAY_MINUTES } from '@/scheduling/capacity';
import { compareRunOrder } from '@/scheduling/runOrder';
import { serviceNameKey } from '../../../../supabase/functions/_shared/serviceNameKey';
import type { HomeJob } from '../types';

type Tables = Database['public']['Tables'];

const WINDOW_DAYS = 14;
/** For how many days a job that wasn't done is still shown, and counted as needing attention. */
export const LEFTOVER_DAYS = 6;
const USUAL_GOAL = 500;

/** The first and last day to load around `day`. So nearby days can be seen offline too. */
export const windowAround = (day: string) => ({
  start: getBusinessDateOffset(day, -WINDOW_DAYS),
  end: getBusinessDateOffset(day, WINDOW_DAYS),
});

/** The jobs around the day, those finished today, and the leftovers. */
export function homeJobsWindowFilter(day: string, today: string, startUtc: string, endUtc: string): string {
  const { start, end } = windowAround(day);
  const oldest = getBusinessDateOffset(today, -LEFTOVER_DAYS);
  return [
    `and(scheduled_date.gte.${start},scheduled_date.lte.${end})`,
    `and(completed_at.gte.${startUtc},completed_at.lt.${endUtc})`,
    `and(status.eq.pending,scheduled_date.gte.${oldest},scheduled_date.lt.${today})`,
  ].join(',');
}

/** In run order. Today also has the jobs of other days that were finished today. */
export function jobsShownOn<Job extends ShownJob>(jobs: Job[], day: string, today: BusinessDayRange): Job[] {
  const isFinishedToday = ({ status, completed_at }: Job) => {
    const at = Date.parse(completed_at ?? '');
    return status === 'completed' && at >= Date.parse(today.startUtc) && at < Date.parse(today.endUtc);
  };
  return jobs
    .filter((job) => !job.archived && job.status !== 'washed_out')
    .filter((job) => job.scheduled_date === day || (day === today.todayDateStr && isFinishedToday(job)))
    .sort(compareRunOrder);
}

export function leftovers<Job extends ShownJob>(jobs: Job[], today: string): Job[] {
  const oldest = getBusinessDateOffset(today, -LEFTOVER_DAYS);
  return jobs.filter(
    ({ archived, status, scheduled_date: day }) =>
      !archived && status === 'pending' && !!day && day >= oldest && day < today,
  );
}

/** What the cards show besides the job itself. */
export interface CardFacts {
  authorities: Pick<Tables['payment_authorities']['Row'], 'client_id'>[];
  balances: Pick<Tables['prepaid_balances']['Row'], 'client_id' | 'service_type' | 'price_per_visit_cents'>[];
  team: Pick<TeamMember, 'user_id' | 'display_name' | 'color' | 'role'>[];
  /** The names of the services whose jobs are route stops. */
  highVolumeServices: string[];
}

export const NO_FACTS: CardFacts = { authorities: [], balances: [], team: [], highVolumeServices: [] };

export type HomeRow = JobRow & Pick<HomeJob, 'billed'>;

export function toHomeJob(row: HomeRow, { authorities, balances, team }: CardFacts): HomeJob {
  const job = toShownJob(row);
  const isOfClient = ({ client_id }: { client_id: string | null }) =>
    !!client_id && client_id === job.clientId;
  const member = (id: string | null) => (id ? team.find(({ user_id }) => user_id === id) : undefined);
  const [lead, helper] = [member(job.assigned_to), member(job.helper_id)];
  return {
    ...job,
    billed: row.billed,
    has_authority: authorities.some(isOfClient),
    has_prepaid: balances.some(
      (balance) =>
        isOfClient(balance) &&
        serviceNameKey(balance.service_type) === serviceNameKey(job.service_type) &&
        // A prepaid visit without a price covers a job at any price, as in the backend.
        (balance.price_per_visit_cents ?? Infinity) >= toCents(job.price),
    ),
    assigned_to_name: lead?.display_name ?? null,
    assigned_to_color: lead?.color ?? null,
    helper_name: helper?.display_name ?? null,
    helper_color: helper?.color ?? null,
  };
}

export function namesAndCrewOf(team: CardFacts['team']) {
  const members = team.flatMap(({ user_id, ...member }) => (user_id ? { ...member, id: user_id } : []));
  return {
    operatorMap: new Map(members.map(({ id, display_name }) => [id, display_name ?? ''])),
    crewIds: new Set(members.filter(({ role }) => role === 'operator').map(({ id }) => id)),
  };
}

export function revenueGoal(stored: unknown): number {
  const goal = Number(stored);
  return Number.isFinite(goal) && goal > 0 ? goal : USUAL_GOAL;
}

export type DaySchedule = Pick<Tables['user_schedules']['Row'], 'day_of_week' | 'max_minutes'>;

export function capacityOn(day: string, schedules: DaySchedule[]): number {
  const schedule = schedules.find(({ day_of_week }) => day_of_week === isoDayWeekday(day));
  return schedule?.max_minutes ?? USUAL_DAY_MINUTES;
}
