import { getIsoDateInTz } from '@/core/businessDay';
import type { ShownJob } from '@/jobs/cachedJobs';
import { isReanchorable } from '../moveRules';
import { visibleChoices } from '../choices';
import { pickDayError, planPickDay, planSwap } from '../movePlan';
import { canUndoOutcome, notifyHandoff } from '../outcome';
import type {
  BestSpotsPlan,
  LeftJob,
  JobWithDayTold,
  MoveChoice,
  MoveEntry,
  MoveOutcome,
  MovePlan,
  MoveUndoResult,
  PlannedMove,
  PushAlongPlan,
} from '../types';

/** A visit with its times in the caller's run, such as "~ 08:15 - 09:00". */
export type Timed<Visit> = Visit & { calculated_window?: string | null };

export interface MoveJobsOptions {
  /** Each opening starts afresh. */
  visible: boolean;
  entry: MoveEntry;
  /** The day whose jobs move. */
  date: string;
  /** The jobs that the caller shows for that day. Most are read again before they are listed. */
  seeds: readonly Timed<ShownJob>[];
  /** The caller is still loading `seeds`. */
  isReading?: boolean;
  /** Ticked at the start of a "selection". */
  preselectIds?: string[];
  businessTz: string;
  /** The business's id. */
  ownerId: string | null;
  /** Says whose jobs `seeds` are, if not everybody's. */
  scopeLabel?: string;
  /** Called after jobs were moved, and after an undo. */
  onSuccess: () => void;
}

/** The steps: which jobs, where to, confirm, result. */
export type MoveJobsStep = 0 | 1 | 2 | 3;

export interface DestinationDay {
  date: string;
  businessId: string;
  pending: JobWithDayTold[];
  /** The highest `sort_order` of each of the two days. */
  sourceMax: number;
  destMax: number;
  /** When each repeating job comes next, by job id. Read only for `pickDay`. */
  nextVisitDays: ReadonlyMap<string, string>;
}

export interface DayPlan extends MovePlan {
  error?: string | null;
}

export interface MoveState {
  step: MoveJobsStep;
  /** The last step that the user may jump to. */
  furthest: MoveJobsStep;
  /** The day of the listed jobs. The caller's day may turn at midnight while the sheet is open. */
  date: string;
  jobs: Timed<JobWithDayTold>[];
  loading: boolean;
  /** The read failed, so the caller's jobs are listed. */
  offlineList: boolean;
  loadFailed: boolean;
  ticked: ReadonlySet<string>;
  choice: MoveChoice | null;
  target: string | null;
  dest: DestinationDay | null;
  destLoading: boolean;
  /** The later visits of a series move too. */
  every: boolean;
  plan: BestSpotsPlan | null;
  planLeft: LeftJob[];
  planMoves: PlannedMove[];
  pushPlan: PushAlongPlan | null;
  /** The day to which `pushAlong` would move the jobs, known before it is planned. */
  pushDay: string | null;
  whereError: string | null;
  moveError: string | null;
  busy: boolean;
  /** How many series have followed their moved jobs, while that is under way. */
  following: { done: number; total: number } | null;
  /** With the number of days that the jobs went to. */
  outcome: (MoveOutcome & { days: number }) | null;
  undoing: boolean;
  undoError: string | null;
  undoResult: MoveUndoResult | null;
}

export const NO_PLAN = {
  plan: null,
  planLeft: [],
  planMoves: [],
  pushPlan: null,
} satisfies Partial<MoveState>;
export const NO_TARGET = { target: null, dest: null, destLoading: false } satisfies Partial<MoveState>;

export const startingMoveState = (date: string): MoveState => ({
  ...NO_PLAN,
  ...NO_TARGET,
  step: 0,
  furthest: 0,
  date,
  jobs: [],
  loading: true,
  offlineList: false,
  loadFailed: false,
  ticked: new Set(),
  choice: null,
  every: false,
  pushDay: null,
  whereError: null,
  moveError: null,
  busy: false,
  following: null,
  outcome: null,
  undoing: false,
  undoError: null,
  undoResult: null,
});

/** Whether the user picks the day. For other choices, the app plans it. */
export const needsDay = (choice: MoveChoice | null) => choice === 'pickDay' || choice === 'swap';

export const tickedJobsOf = ({ jobs, ticked }: MoveState) => jobs.filter(({ id }) => ticked.has(id));

export const areAllTicked = ({ jobs, ticked }: MoveState) =>
  jobs.length > 0 && jobs.every(({ id }) => ticked.has(id));

export function dayPlanOf(state: MoveState): DayPlan | null {
  const { choice, dest, every } = state;
  if (!dest) return null;
  if (choice === 'swap') {
    return {
      ...planSwap(state.jobs, dest.pending, state.date, dest.date, dest.sourceMax, dest.destMax, every),
      left: [],
    };
  }
  const { date, destMax, pending, businessId } = dest;
  const plan = planPickDay(tickedJobsOf(state), date, destMax, pending, businessId, every);
  return { ...plan, error: pickDayError(plan.moves) };
}

/** What confirming would move and leave. Null until it is planned. */
export function chosenPlanOf(state: MoveState): DayPlan | null {
  if (state.choice === 'pushAlong') return state.pushPlan;
  if (state.choice === 'bestSpots') return state.plan && { moves: state.planMoves, left: state.planLeft };
  return dayPlanOf(state);
}

export function deriveMoveState(state: MoveState, { entry, businessTz, scopeLabel }: MoveJobsOptions) {
  const { choice, dest, outcome, undoResult } = state;
  const today = getIsoDateInTz(businessTz, new Date());
  const tickedJobs = tickedJobsOf(state);
  const allTicked = areAllTicked(state);
  const dayPlan = dayPlanOf(state);
  // A swap brings everybody's jobs of the other day here. So it isn't offered for one person's jobs, or on a past day.
  const canSwapDay = !scopeLabel && state.date >= today;
  const affectedJobs = choice === 'swap' && dest ? [...state.jobs, ...dest.pending] : tickedJobs;
  const restored = new Set(undoResult?.restored.map(({ id }) => id));
  return {
    today,
    minDate: today,
    tickedJobs,
    allTicked,
    canSwapDay,
    choices: visibleChoices(entry, allTicked && canSwapDay),
    /** The ticked jobs, and in a swap those of the other day too. */
    affectedJobs,
    scopeJobs: choice === 'pickDay' || dest ? affectedJobs.filter(isReanchorable) : [],
    dayPlan,
    undoWillBeOffered: !dayPlan?.moves.some(({ scope }) => scope === 'all_following'),
    canUndo: !!outcome && canUndoOutcome(outcome) && !undoResult,
    handoff: outcome ? notifyHandoff(outcome).filter(({ id }) => !restored.has(id)) : [],
  };
}
