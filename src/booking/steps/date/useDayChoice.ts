/*
 * Keeps the state of the date step and picks a day by itself when asked to. The shown week
 * determines which workload is loaded, the workload is scored into `bestDays`, and the first of
 * these is `best`. While `isAutoPickPending` is set, an effect waits for a `best` and hands it to
 * the host through `setDate`. The chosen date itself belongs to the host and comes back as
 * `props.date`.
 */
import { useEffect, useMemo, useState } from 'react';
import { getBusinessToday, monthOf } from '@/core/businessDay';
import { useSameValue } from '@/app/ui/useSameValue';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { getCachedBusinessId, getCachedTzid } from '@/core/identity';
import { useLanguage } from '@/i18n/language';
import { type BestDay, findBestDays, findBestDaysMultiOperator } from '@/scheduling/bestDays';
import type { QuickAddWorkload } from '@/scheduling/quickAddWorkload';
import { daysWithoutDoneVisit, jobToPlace } from '../workload/jobToPlace';
import { useMonthWorkload, useQuickAddWorkload } from '../workload/useQuickAddWorkload';
import type { StepDateProps } from './types';
import { quickAddWeekDays, quickAddWeekIndex, quickAddWeekPicks } from './weeks';

export type DayChoice = ReturnType<typeof useDayChoice>;

/**
 * The shown week and month, and the chosen day. The week's best day is selected whenever `showWeek` is called. It is
 * also selected when the step opens, unless a job is being moved, or a day other than today is preset.
 */
export function useDayChoice(props: StepDateProps) {
  const { date, jobId, setDate, onOperatorRecommended } = props;
  const today = getBusinessToday();
  const [weekIndex, setWeekIndex] = useState(() => quickAddWeekIndex(today, date || today));
  const [month, setMonth] = useState(monthOf(date || today));
  // A preset of today counts as no choice, so it may still be replaced by the best day.
  const [isAutoPickPending, setIsAutoPickPending] = useState(!jobId && (!date || date === today));

  // `useBestDays` has this array among its memo dependencies; a new array on each render would
  // score the days again each time.
  const weekDays = useMemo(() => quickAddWeekDays(today, weekIndex), [today, weekIndex]);
  const [firstDay, lastDay] = [weekDays[0]!, weekDays[6]!];
  const week = useQuickAddWorkload(getCachedBusinessId(), firstDay, lastDay);
  const monthLoad = useMonthWorkload(getCachedBusinessId(), month);
  // Until the week's workload is ready there are no best days, so a pending pick simply waits.
  const bestDays = useBestDays(props, weekDays, week.ready ? week.data : null, weekIndex > 0);
  const best = bestDays.at(0);

  function choose(day: string): void {
    // Ends the waiting, or a workload that arrives later would replace the day the user has just
    // tapped.
    setIsAutoPickPending(false);
    setDate(day);
    setMonth(monthOf(day));
  }

  const autoPick = useStableCallback(({ date: day, recommendedOperator }: BestDay) => {
    choose(day);
    // Only the automatic pick recommends a member; a day tapped by the user leaves the member as
    // it is.
    if (recommendedOperator) onOperatorRecommended?.(recommendedOperator);
  });
  useEffect(() => {
    if (isAutoPickPending && best) autoPick(best);
  }, [isAutoPickPending, best, autoPick]);

  return {
    today,
    /** Null while the step has yet to select the best day. */
    chosen: (!isAutoPickPending && date) || null,
    weekIndex,
    firstDay,
    lastDay,
    week,
    best,
    picks: quickAddWeekPicks(bestDays, weekDays, today),
    month,
    monthLoad,
    choose,
    // Moves the strip to the week of the day but, unlike `showWeek`, keeps that day chosen.
    chooseWithWeek(this: void, day: string): void {
      choose(day);
      setWeekIndex(quickAddWeekIndex(today, day));
    },
    showWeek(this: void, index: number): void {
      setWeekIndex(index);
      setMonth(monthOf(quickAddWeekDays(today, index)[0]!));
      // The host keeps its old date until a best day is found. `chosen` is null meanwhile, and
      // stays so if the week has no room.
      setIsAutoPickPending(true);
    },
    retryFailed(this: void): void {
      // The strip and the calendar load separately, so one retry covers whichever of them failed.
      for (const load of [week, monthLoad]) if (load.error) load.retry();
    },
    showMonthOf: (day: string) => setMonth(monthOf(day)),
  };
}

/** The best day comes first. How soon a day comes affects its score only in the first week. */
function useBestDays(
  props: StepDateProps,
  days: readonly string[],
  workload: QuickAddWorkload | null,
  isLaterWeek: boolean,
): BestDay[] {
  // This object is built anew on each render, so it passes through `useSameValue` before it serves
  // as a memo dependency. `language` isn't read below; it is here so that a change of language
  // scores the days again.
  const asked = useSameValue({
    job: { ...jobToPlace(props), fixed_start_time: props.fixedStartTime },
    clientId: props.clientId,
    operators: props.operators,
    home: props.homePos,
    dayStart: props.dayStartTime,
    jobId: props.jobId,
    routeDirection: props.routeDirection,
    tzid: getCachedTzid(),
    // Each day's `reason` is a text in this language.
    language: useLanguage(),
  });
  return useMemo(() => {
    const { job, clientId, operators, home, dayStart, jobId, routeDirection, tzid } = asked;
    if (!workload || !routeDirection) return [];
    const { jobsByDate, capacity, inactiveDows } = workload;
    const open = daysWithoutDoneVisit(days, jobsByDate, clientId);
    const options = { availableOnly: true, ignoreDayWeight: isLaterWeek, routeDirection };
    // Both scoring functions take these arguments in this order after their own first ones.
    const rest = [home, dayStart, jobId, capacity, tzid, inactiveDows, null, options] as const;
    return operators?.length
      ? findBestDaysMultiOperator(open, jobsByDate, job, operators, ...rest)
      : findBestDays(open, jobsByDate, job, ...rest);
  }, [asked, days, workload, isLaterWeek]);
}
