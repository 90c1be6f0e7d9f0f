import type { MapPoint } from './mapPoint';
import { t } from '@/i18n/messages';
import { USUAL_DAY_MINUTES } from './capacity';
import { DEFAULT_DAY_START, minutesToTimeStr, parseFixedTime, timeStrToMinutes } from '@/core/clock';
import { leastBy } from './leastBy';
import { anchoredInsertionOptions, endOfRun } from './pinnedSlots';
import { compareRunOrder } from './runOrder';
import { lastBegunIndex, readStop, type RunEntry } from './runStops';
import { timeStops, windowText } from './runTimes';
import {
  candidateStop,
  dayProgress,
  hasNoLength,
  type NewJob,
  describePlace,
  type SlotFlag,
  type SlotOption,
} from './slotOption';
import { getDistanceKm, getTravel, isPlaced, type MaybePlaced } from './travel';
import { getCachedWeights } from './weights';

const DAY = 24 * 60;
const BETTER_RETURN_MINUTES = 5;

/**
 * The places for a job in a day's run, first those where it fits: after now, before closing and without a clash. The
 * others are for the user to judge.
 */
export function buildQuickAddSlotOptions(
  dayJobs: readonly RunEntry[],
  job: NewJob,
  date: string,
  dayStart: string | null = DEFAULT_DAY_START,
  home?: MaybePlaced | null,
  maxMinutes = USUAL_DAY_MINUTES,
  tzid?: string | null,
  fixedStartTime = job.fixed_start_time,
): SlotOption[] {
  const run = inRunOrder(dayJobs);
  const wanted = { ...job, fixed_start_time: fixedStartTime };
  if (hasLockedTime(run, wanted))
    return anchoredInsertionOptions(run, wanted, dayStart, home, maxMinutes, date, tzid).sort(manualLast);

  const day = { date, tzid };
  const { isPast, nextMinute } = dayProgress(day);
  const isClosed = isPast || maxMinutes <= 0 || hasNoLength(wanted);
  const runStart = timeStrToMinutes(dayStart);
  const closing = Math.min(runStart + maxMinutes, DAY);
  const stops = run.map((entry) => readStop(entry, day));
  const candidate = candidateStop(wanted);
  const lastBegun = lastBegunIndex(stops);

  function fitted(option: SlotOption): SlotOption | undefined {
    const index = option.insertIndex;
    if (isClosed || index <= lastBegun) return undefined;
    const timeWith = (pin: number | null) =>
      timeStops(stops.toSpliced(index, 0, { ...candidate, pin }), runStart, home, { packBeforePins: false });

    let timed = timeWith(null);
    const { start, end, leg } = timed[index]!;
    const earliest = (nextMinute ?? 0) + leg;
    const isToConfirm = earliest > start;
    if (isToConfirm) timed = timeWith(Math.ceil(earliest));
    if (timed.some((stop) => stop.clashes || stop.end > closing)) return undefined;

    const isTimed = isPlaced(wanted) && !isToConfirm;
    const isLate = option.flags.includes('late');
    return {
      ...option,
      flags: option.flags.filter((flag) => flag !== 'late'),
      efficiency_score: option.efficiency_score - (isLate ? getCachedWeights().l : 0),
      start_min: isTimed ? start : null,
      end_min: isTimed ? end : null,
      day_end_min: endOfRun(timed),
      travel_minutes: leg,
      window: isTimed
        ? windowText({ start, end })
        : isToConfirm
          ? t('quickAdd.timeToConfirm')
          : option.window,
    };
  }

  return quickAddInsertionOptions(run, wanted, dayStart, home, maxMinutes)
    .map((option) => fitted(option) ?? toSettle(option))
    .sort(manualLast);
}

const toSettle = (option: SlotOption): SlotOption => ({
  ...option,
  flags: [...option.flags, 'manual'],
  start_min: null,
  end_min: null,
  window: t('quickAdd.timeToConfirm'),
});

export const buildAvailableSlotOptions = (
  ...day: Parameters<typeof buildQuickAddSlotOptions>
): SlotOption[] => buildQuickAddSlotOptions(...day).filter((option) => !isManual(option));

export const pickSuggestedSlot = (options: readonly SlotOption[]): SlotOption | null =>
  options.length ? leastBy(options, (option) => option.efficiency_score) : null;

/** The places for a job, each with its score. On a day with a locked time, returns `anchoredInsertionOptions`. */
export function buildSlotOptions(
  dayJobs: readonly RunEntry[],
  job: NewJob,
  dayStart: string | null = DEFAULT_DAY_START,
  anchorTime?: string | null,
  home?: MaybePlaced | null,
  maxMinutes = USUAL_DAY_MINUTES,
): SlotOption[] {
  const run = inRunOrder(dayJobs);
  if (hasLockedTime(run, job))
    return anchoredInsertionOptions(run, job, dayStart, home, maxMinutes, null, null, anchorTime);
  if (!isPlaced(job)) return [...new Set([0, run.length])].map((index) => unknownPlace(index, run));
  const closing = timeStrToMinutes(dayStart) + maxMinutes;
  return scoredPlaces(run, job, timeStrToMinutes(anchorTime || dayStart), closing, home);
}

/**
 * Like `buildSlotOptions`, but also offers every place if the job's location is unknown. `run` must be in run order.
 */
const quickAddInsertionOptions = (
  run: readonly RunEntry[],
  job: NewJob,
  dayStart?: string | null,
  home?: MaybePlaced | null,
  maxMinutes = USUAL_DAY_MINUTES,
): SlotOption[] =>
  isPlaced(job)
    ? buildSlotOptions(run, job, dayStart, null, home, maxMinutes)
    : Array.from({ length: run.length + 1 }, (_, index) => unknownPlace(index, run));

const unknownPlace = (index: number, run: readonly RunEntry[]): SlotOption => ({
  ...describePlace(index, run),
  window: t('quickAdd.slotWindowTbd'),
  efficiency_score: 0,
  travel_minutes: 0,
  start_min: null,
  end_min: null,
  day_end_min: null,
  flags: [],
});

function scoredPlaces(
  run: readonly RunEntry[],
  job: NewJob & MapPoint,
  runStart: number,
  closing: number,
  home?: MaybePlaced | null,
): SlotOption[] {
  const weights = getCachedWeights();
  const { duration } = candidateStop(job);
  const timed = timeStops(
    run.map((entry) => readStop(entry)),
    runStart,
    home,
  );
  const runEnd = timed.at(-1)?.end ?? runStart;
  const lastPlaced = run.findLastIndex((stop) => isPlaced(stop));
  const kmFromHome = (place: MaybePlaced) => getDistanceKm(home?.lat, home?.lng, place.lat, place.lng) ?? 0;
  const jobKm = kmFromHome(job);

  return Array.from({ length: run.length + 1 }, (_, index) => {
    const flags: SlotFlag[] = [];
    let score = 0;
    const before = run.slice(0, index).findLast((stop) => isPlaced(stop));
    const next = run.slice(index).find((stop) => isPlaced(stop));
    const from = before ?? home;

    if (before && kmFromHome(before) < jobKm) {
      flags.push('backtracking');
      score += weights.bt;
    }
    if (next && jobKm < kmFromHome(next)) {
      flags.push('outbound_inefficiency');
      score += weights.ob;
    }

    const there = drive(from, job);
    if (there.isFallback) {
      flags.push('uncertain_in');
      score += weights.u;
    }
    let added = there.mins;
    if (next) {
      const direct = drive(from, next);
      added += drive(job, next).mins - direct.mins;
      if (direct.isFallback) score += weights.u;
    }
    score += added;

    if (isPlaced(home) && lastPlaced >= 0 && index > lastPlaced) {
      const [back, usualBack] = [drive(job, home).mins, drive(run[lastPlaced], home).mins];
      score += back - usualBack;
      if (back < usualBack - BETTER_RETURN_MINUTES) flags.push('better_return');
    }

    const start = (timed[index - 1]?.end ?? runStart) + there.mins;
    const dayEnd = runEnd + added + duration;
    if (dayEnd > closing) {
      flags.push('late');
      score += weights.l;
    }
    return {
      ...describePlace(index, run),
      window: `~ ${minutesToTimeStr(start)} - ${minutesToTimeStr(start + duration)}`,
      efficiency_score: score,
      travel_minutes: there.mins,
      start_min: start,
      end_min: start + duration,
      day_end_min: dayEnd,
      flags,
    };
  });
}

const drive = (from: MaybePlaced | null | undefined, to: MaybePlaced) =>
  getTravel(from?.lat, from?.lng, to.lat, to.lng);

const inRunOrder = (dayJobs: readonly RunEntry[]): RunEntry[] => [...dayJobs].sort(compareRunOrder);

export const hasLockedTime = (run: readonly RunEntry[], job: NewJob): boolean =>
  [...run, job].some((stop) => parseFixedTime(stop.fixed_start_time) !== null);

const manualLast = (a: SlotOption, b: SlotOption): number => Number(isManual(a)) - Number(isManual(b));

const isManual = ({ flags }: SlotOption): boolean => flags.includes('manual');
