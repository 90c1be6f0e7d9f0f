import { breadcrumb } from '@/core/logging/breadcrumbs';
import { t } from '@/i18n/messages';
import type { Job } from '@/jobs/job';
import { loadDayMax, loadPendingOn, loadPreferredWeekdays } from './moveData';
import { planAppend } from './movePlan';
import { leftJob } from './outcome';
import { calculateRainPlan } from './rainPlan';
import type { BestSpotsPlan, MovePlan } from './types';
import { loadCapacity } from './workdays';

/** Looks for a day in the coming week for each job. */
export async function planBestSpots(businessId: string, jobs: readonly Job[]): Promise<BestSpotsPlan> {
  breadcrumb('action', 'rain_auto_calc', { count: jobs.length });
  const clientIds = [...new Set(jobs.flatMap(({ clientId }) => clientId ?? []))];
  const [capacity, preferred] = await Promise.all([
    loadCapacity(businessId),
    loadPreferredWeekdays(clientIds),
  ]);
  const toPlace = jobs.map((job) => ({
    job,
    id: job.id,
    lat: job.lat,
    lng: job.lng,
    duration_minutes: job.duration_minutes,
    assigned_to: job.assigned_to,
    helper_id: job.helper_id,
    client_id: job.clientId,
    preferred_day_of_week: job.clientId ? preferred.get(job.clientId) : null,
  }));
  const { schedule, leftovers } = await calculateRainPlan(businessId, toPlace, capacity.schedules, capacity);
  return {
    days: schedule.map(({ date, dayName, jobsToMove }) => ({
      date,
      dayName,
      jobs: jobsToMove.map(({ job }) => job),
    })),
    noRoom: leftovers.map(({ job }) => job),
  };
}

/** Gives the plan's jobs their places in each day's run, and says why the others stay. */
export async function prepareBestSpots(
  businessId: string,
  { days, noRoom }: BestSpotsPlan,
): Promise<MovePlan> {
  const dates = days.map(({ date }) => date);
  // Only a job with a fixed time can clash with the day's own jobs.
  const pendingReads = days.map(async ({ date, jobs }) =>
    jobs.some((job) => job.fixed_start_time) ? loadPendingOn(businessId, date) : [],
  );
  const [dayMax, pending] = await Promise.all([loadDayMax(businessId, dates), Promise.all(pendingReads)]);

  const plan: MovePlan = { moves: [], left: noRoom.map((job) => leftJob(job, t('phaseM1.noRoom'))) };
  for (const [index, { date, jobs }] of days.entries()) {
    const there = jobs.filter((job) => job.scheduled_date === date);
    const coming = jobs.filter((job) => job.scheduled_date !== date);
    const { moves, left } = planAppend(coming, date, dayMax.get(date)!, pending[index]!, businessId);
    plan.moves.push(...moves);
    plan.left.push(...there.map((job) => leftJob(job, t('phaseM1.alreadyThere'))), ...left);
  }
  return plan;
}
