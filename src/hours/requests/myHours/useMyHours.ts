import { useCallback, useEffect, useRef, useState } from 'react';
import { useReloadOnReturn } from '@/app/useScreenLoad';
import type { Routes } from '@/app/navigation/routes';
import { useOneAtATime } from '@/app/ui/useOneAtATime';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { getBusinessToday, isIsoDay, mondayOf, resolveBusinessTz } from '@/core/businessDay';
import type { TextKey } from '@/i18n/messages';
import { subscribeHoursRequests } from '../../requestChanges';
import type { HoursCorrection } from '../correction/proposal';
import { getHoursDrafts, type HoursDraft, removeHoursDraft, saveHoursDraft, submitHoursDay } from '../store';
import type { HoursLine } from '../types';
import { getCachedHoursWeek, type HoursWeek, refreshHoursWeek } from '../weeks';

/** The signed-in member's hours of a week, with the corrections that they prepare and send. */
export function useMyHours(params: Routes['MyHours']) {
  const shown = useShownWeek(params);
  const { startDay } = shown;
  const { week, drafts, isLoading, hasFailed, reload } = useWeek(startDay);
  const [editing, setEditing] = useState<HoursLine | null>(null);
  const [sendingDay, setSendingDay] = useState<string | null>(null);
  const [problem, setProblem] = useState<{ day: string; key: TextKey } | null>(null);
  /** False while another week is still on screen. */
  const isShownWeek = week?.startDay === startDay;

  const send = useOneAtATime(async (day: string) => {
    if (!isShownWeek) return;
    setSendingDay(day);
    setProblem(null);
    try {
      const { submitted, error } = await submitHoursDay(day);
      if (error) {
        setProblem({ day, key: submitted.length ? 'crewHours.someSentFailed' : 'crewHours.sendFailed' });
      }
      await reload(); // perhaps another week by now
    } catch {
      setProblem({ day, key: 'crewHours.sendFailed' });
    }
    setSendingDay(null);
  });

  // After saving or discarding a draft nothing is reloaded here: the store notifies, and `useWeek` reads the drafts.

  async function save({ start, end, breakMinutes, reason }: HoursCorrection): Promise<void> {
    if (!editing || !isShownWeek) throw new Error('hours_range_changed');
    await saveHoursDraft(editing, { start, end, breakMinutes }, reason);
  }

  async function discard({ requestId, line }: HoursDraft): Promise<void> {
    try {
      await removeHoursDraft(requestId);
    } catch {
      setProblem({ day: line.day, key: 'crewHours.draftSaveFailed' });
    }
  }

  return {
    ...shown,
    week,
    isShownWeek,
    zone: week?.tzid ?? resolveBusinessTz(),
    drafts,
    isLoading,
    hasFailed,
    reload,
    editing,
    setEditing,
    sendingDay,
    problem,
    send,
    save,
    discard,
  };
}

export type MyHours = ReturnType<typeof useMyHours>;

/** The week and the open day. A route with a day sets both, each time it is opened. */
function useShownWeek({ date, attentionEvent }: NonNullable<Routes['MyHours']> = {}) {
  const asked = isIsoDay(date) ? date : null;
  const [startDay, setStartDay] = useState(() => mondayOf(asked ?? getBusinessToday()));
  const [openDay, setOpenDay] = useState(asked);
  const [followed, setFollowed] = useState({ date, attentionEvent });
  if (followed.date !== date || followed.attentionEvent !== attentionEvent) {
    setFollowed({ date, attentionEvent });
    if (asked) {
      setStartDay(mondayOf(asked));
      setOpenDay(asked);
    }
  }
  return { startDay, setStartDay, openDay, setOpenDay };
}

/**
 * If the phone's storage is full, a newly loaded week isn't stored. The older stored week must not replace it on
 * screen.
 */
const latestOf = (copy: HoursWeek, shown: HoursWeek | null): HoursWeek =>
  shown?.startDay === copy.startDay && shown.loadedAt > copy.loadedAt ? shown : copy;

/** Shows the phone's copy first, then what the backend answers. */
function useWeek(startDay: string) {
  const [week, setWeek] = useState<HoursWeek | null>(null);
  const [drafts, setDrafts] = useState<HoursDraft[]>([]);
  const [isLoading, setIsLoading] = useState(true);
  const [hasFailed, setHasFailed] = useState(false);
  const loads = useRef(0);

  const readCopies = useCallback(async (): Promise<void> => {
    const load = loads.current;
    const [copy, kept] = await Promise.allSettled([getCachedHoursWeek(startDay), getHoursDrafts()]);
    if (load !== loads.current) return;
    const stored = copy.status === 'fulfilled' ? copy.value : null;
    if (stored) setWeek((shown) => latestOf(stored, shown));
    if (kept.status === 'fulfilled') setDrafts(kept.value);
    if ([copy, kept].some(({ status }) => status === 'rejected')) setHasFailed(true);
  }, [startDay]);

  const reload = useStableCallback(async (): Promise<void> => {
    const load = ++loads.current;
    setIsLoading(true);
    setHasFailed(false);
    await readCopies();
    // Load even if a copy can't be read: this replaces the copy.
    const answer = load === loads.current ? await refreshHoursWeek(startDay).catch(() => null) : null;
    if (load !== loads.current) return;
    if (answer) setWeek(answer);
    setHasFailed(!answer);
    setIsLoading(false);
  });

  useEffect(() => {
    void reload();
    return () => void (loads.current += 1);
  }, [reload, startDay]);
  useReloadOnReturn(reload);
  useEffect(() => subscribeHoursRequests(() => void readCopies()), [readCopies]);

  return { week, drafts, isLoading, hasFailed, reload };
}
