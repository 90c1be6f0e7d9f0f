import { useCallback, useEffect, useRef, useState } from 'react';
import { useHasOperators } from '@/app/useHasOperators';
import { getBusinessToday, isIsoDay, resolveBusinessTz } from '@/core/businessDay';
import { confirmDialog } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import { cancelPress } from '@/platform/drag';
import type { DayCapacity } from '@/scheduling/capacity';
import { dropIndexOf } from './dropOrder';
import type { CalendarView } from '@/app/ui/monthGrid';
import { useWeekData, type WeekData } from './weekData';
import { crewScopeOf, type MemberFilter, type WeekRow } from './weekSchedule';

const RADIUS_DAYS = 84;
/** Any day in a month's grid is at most this far from any day of the month. */
const MONTH_MARGIN_DAYS = 42;

export type Calendar = ReturnType<typeof useCalendar>;

export function useCalendar() {
  const hasCrew = useHasOperators();
  const [tzid] = useState(() => resolveBusinessTz());
  const [view, setView] = useState<CalendarView>('week');
  /** Days side by side on the screen. */
  const [density, setDensity] = useState<3 | 5>(5);
  const [crewFilter, setCrewFilter] = useState<MemberFilter>(null);
  const member = hasCrew ? crewFilter : null;
  const week = useWeekData({ assignedTo: member, radiusDays: RADIUS_DAYS });
  const { capacityForDay } = week;
  const { selection, select, selectVisible, onDayVisible } = useSelection(view, week.recenter);
  const { movingJob, setMovingJob, drop, notice, closeNotice } = useMove(week);
  const [openJob, setOpenJob] = useState<WeekRow | null>(null);

  const capacityOf = useCallback(
    (day: string): DayCapacity => capacityForDay(day, crewScopeOf(member)),
    [capacityForDay, member],
  );
  const tapJob = useCallback(
    (job: WeekRow) => (movingJob ? setMovingJob(null) : setOpenJob(job)),
    [movingJob, setMovingJob],
  );
  const startMove = useCallback(
    (job: WeekRow) => {
      if (!job.scheduled_date || (job.status !== 'pending' && job.status !== 'completed')) return;
      cancelPress();
      select(job.scheduled_date);
      setView('week');
      setMovingJob(job);
    },
    [select, setMovingJob],
  );

  return {
    week,
    capacityOf,
    tzid,
    selection,
    select,
    onDayVisible,
    view,
    showView: (next: CalendarView) => {
      selectVisible();
      setView(next);
      setMovingJob(null);
    },
    density,
    switchDensity: () => {
      selectVisible();
      setDensity(density === 5 ? 3 : 5);
    },
    hasCrew,
    crewFilter,
    filterBy: (next: MemberFilter) => {
      setMovingJob(null);
      setCrewFilter(next);
    },
    tapJob,
    openJob,
    closeJob: () => setOpenJob(null),
    movingJob,
    startMove,
    cancelMove: () => setMovingJob(null),
    drop,
    notice,
    closeNotice,
  };
}

function useSelection(view: CalendarView, recenter: WeekData['recenter']) {
  // A new object each time: choosing the same day again must scroll the strip back.
  const [selection, setSelection] = useState(() => ({ day: getBusinessToday() }));
  /** The day at the strip's left edge, also during a swipe. */
  const visibleDay = useRef(selection.day);

  const select = useCallback(
    (day: string) => {
      if (!isIsoDay(day)) return;
      visibleDay.current = day;
      setSelection({ day });
      recenter(day);
    },
    [recenter],
  );

  useEffect(() => {
    if (view === 'month') recenter(selection.day, MONTH_MARGIN_DAYS);
  }, [view, selection.day, recenter]);

  return {
    selection,
    select,
    selectVisible: () => select(visibleDay.current),
    onDayVisible: (day: string) => void (visibleDay.current = day),
  };
}

function useMove({ jobsByDay, loading, moveJob }: WeekData) {
  const [movingJob, setMovingJob] = useState<WeekRow | null>(null);
  /** The moved visit whose client is to be told. */
  const [notice, setNotice] = useState<{ jobId: string; day: string } | null>(null);

  const drop = useCallback(
    async (day: string, slot: number) => {
      if (loading || !movingJob) return;
      setMovingJob(null);
      const jobId = movingJob.id;
      const result = await moveJob(jobId, day, dropIndexOf(slot, jobsByDay[day] ?? [], jobId), movingJob);
      if (result.ok && result.canTellClient && (await wantsToTellClient())) setNotice({ jobId, day });
    },
    [loading, movingJob, moveJob, jobsByDay],
  );

  return { movingJob, setMovingJob, drop, notice, closeNotice: () => setNotice(null) };
}

const wantsToTellClient = () =>
  confirmDialog({
    title: t('phase3.tellClientTitle'),
    message: t('phase3.tellClientBody'),
    confirmText: t('phase3.notify'),
    cancelText: t('settings.notNow'),
  });
