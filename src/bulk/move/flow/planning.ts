import { humanizeDbError } from '@/core/dbErrors';
import { alertDialog } from '@/core/dialogs';
import { requireBusinessId } from '@/core/identity';
import { logFailedRead } from '@/core/logging/failedRead';
import { t } from '@/i18n/messages';
import type { ShownJob } from '@/jobs/cachedJobs';
import type { Job } from '@/jobs/job';
import { isOnline } from '@/jobs/writes/turns';
import { waitingChangesOf } from '@/jobs/writes/waiting';
import { planBestSpots, prepareBestSpots } from '../bestSpots';
import { listableJobs, openingState } from '../choices';
import { loadDayMax, loadJobsByIds, loadNextVisitDays, loadPendingOn } from '../moveData';
import { isReanchorable } from '../moveRules';
import { planPushAlong } from '../pushAlong';
import { firstPushDay } from '../workdays';
import type { JobWithDayTold, MoveChoice } from '../types';
import { type OpenedMoveSheet, moveFailureText, wakingUpError } from './opening';
import {
  areAllTicked,
  dayPlanOf,
  type MoveJobsOptions,
  type MoveJobsStep,
  type MoveState,
  needsDay,
  NO_PLAN,
  NO_TARGET,
  tickedJobsOf,
} from './state';

/** Lists the caller's open jobs of the day. Reads them again, but takes them as they are if that fails. */
export async function loadDay(
  opening: OpenedMoveSheet,
  { entry, date, seeds, preselectIds = [] }: MoveJobsOptions,
) {
  opening.set({ date, loading: true, loadFailed: false, offlineList: false });
  void loadPushDay(opening, date);
  const ids = seeds.map(({ id }) => id);
  let found: JobWithDayTold[];
  try {
    // Changes that wait on the phone, such as a move to this day, are in `seeds`, but not in the backend yet.
    const waiting = new Set((await waitingChangesOf(ids)).map(({ entityId }) => entityId));
    const sent = ids.filter((id) => !waiting.has(id));
    found = [
      ...(await loadJobsByIds(requireBusinessId(wakingUpError()), sent)),
      ...seeds.filter(isFullJob).filter(({ id }) => waiting.has(id)),
    ];
  } catch {
    found = seeds.filter(isFullJob);
    opening.set({ offlineList: found.length > 0, loadFailed: !found.length });
  }
  const windows = new Map(seeds.map((job) => [job.id, job.calculated_window]));
  const jobs = listableJobs(found, date).map((job) => ({ ...job, calculated_window: windows.get(job.id) }));
  const { step, ticked } = openingState(entry, jobs, preselectIds);
  opening.set({ ...NO_PLAN, ...NO_TARGET, choice: null, jobs, ticked, step, furthest: step, loading: false });
}

/** False for unsent offline bookings, and if one of these fields is missing. */
const isFullJob = (job: ShownJob): job is Job =>
  job.status !== 'pending_sync' &&
  [job.clientName, job.status, job.scheduled_date, job.service_type].every(
    (field) => typeof field === 'string',
  );

async function loadPushDay(opening: OpenedMoveSheet, date: string): Promise<void> {
  opening.set({ pushDay: null });
  try {
    const pushDay = await firstPushDay(requireBusinessId(wakingUpError()), date);
    if (opening.get().date === date) opening.set({ pushDay });
  } catch (failure) {
    logFailedRead('first_push_day', failure); // the choice then says "The next working day"
  }
}

export function goStep(opening: OpenedMoveSheet, step: MoveJobsStep): void {
  const { furthest } = opening.get();
  if (!opening.isWorking()) opening.set({ step, furthest: step < 3 && step > furthest ? step : furthest });
}

/** After a change, the only way to the confirm step is through the where step. */
const backToWhere = ({ furthest }: MoveState) =>
  ({ furthest: furthest ? 1 : 0, whereError: null, moveError: null }) as const;

export function toggle(opening: OpenedMoveSheet, jobId: string): void {
  const ticked = new Set(opening.get().ticked);
  if (!ticked.delete(jobId)) ticked.add(jobId);
  tick(opening, ticked);
}

export function toggleAll(opening: OpenedMoveSheet): void {
  const state = opening.get();
  tick(opening, new Set(areAllTicked(state) ? [] : state.jobs.map(({ id }) => id)));
}

function tick(opening: OpenedMoveSheet, ticked: Set<string>): void {
  if (opening.isWorking()) return;
  const state = opening.get();
  const dropped = state.choice === 'pickDay' ? {} : { choice: null, ...NO_TARGET };
  opening.set({ ticked, ...backToWhere(state), ...NO_PLAN, ...dropped });
}

const NEEDS_INTERNET = {
  pushAlong: 'rain.onlineRequiredPushBack',
  bestSpots: 'rain.onlineRequiredAutoCalc',
} as const;

export async function chooseWhere(opening: OpenedMoveSheet, choice: MoveChoice): Promise<void> {
  if (opening.isWorking()) return;
  opening.set(backToWhere(opening.get()));
  const chosen = { choice, every: false, ...NO_PLAN, ...NO_TARGET };
  if (needsDay(choice)) return opening.set(chosen);

  await opening.alone(async () => {
    if (!(await isOnline())) {
      void alertDialog({ title: t('rain.onlineRequiredTitle'), message: t(NEEDS_INTERNET[choice]) });
      return;
    }
    opening.set({ ...chosen, busy: true });
    try {
      opening.set({ ...(await planFor(choice, opening.get())), step: 2, furthest: 2, busy: false });
    } catch (failure) {
      opening.set({ choice: null, busy: false });
      const message = t('rain.couldNotCalculatePlan', { message: moveFailureText(choice, failure) });
      void alertDialog({ title: t('common.error'), message });
    }
  });
}

async function planFor(choice: 'pushAlong' | 'bestSpots', state: MoveState): Promise<Partial<MoveState>> {
  const businessId = requireBusinessId(wakingUpError());
  const ticked = tickedJobsOf(state);
  if (choice === 'pushAlong')
    return { pushPlan: await planPushAlong({ businessId, viewingDate: state.date, ticked }) };
  const plan = await planBestSpots(businessId, ticked);
  const { moves, left } = await prepareBestSpots(businessId, plan);
  return { plan, planMoves: moves, planLeft: left };
}

export async function pickDate(opening: OpenedMoveSheet, target: string): Promise<void> {
  const state = opening.get();
  if (opening.isWorking() || !needsDay(state.choice)) return;
  opening.set(backToWhere(state));
  if (target === state.date) return opening.set({ whereError: t('calendar.sameDayError') });

  opening.set({ target, dest: null, destLoading: true });
  // The user may have tapped another day, or another choice, before this one has loaded.
  const isAwaited = () => opening.get().target === target && opening.get().destLoading;
  try {
    const businessId = requireBusinessId(wakingUpError());
    const repeating = state.choice === 'pickDay' ? state.jobs.filter(isReanchorable) : [];
    const [pending, lastPlaces, nextVisitDays] = await Promise.all([
      loadPendingOn(businessId, target),
      loadDayMax(businessId, [state.date, target]),
      loadNextVisitDays(
        businessId,
        repeating.map(({ id }) => id),
      ),
    ]);
    const dest = {
      date: target,
      businessId,
      pending,
      sourceMax: lastPlaces.get(state.date) ?? 0,
      destMax: lastPlaces.get(target) ?? 0,
      nextVisitDays,
    };
    if (isAwaited()) opening.set({ dest, destLoading: false });
  } catch (failure) {
    if (isAwaited())
      opening.set({ ...NO_TARGET, whereError: humanizeDbError(failure, t('calendar.loadDayFailed')) });
  }
}

export function proceedToMove(opening: OpenedMoveSheet): void {
  const plan = dayPlanOf(opening.get());
  if (!plan) return;
  opening.set({ whereError: plan.error ?? null });
  if (!plan.error) goStep(opening, 2);
}
