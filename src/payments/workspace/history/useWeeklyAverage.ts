import { useCallback, useRef, useState } from 'react';
import { Temporal } from 'temporal-polyfill';
import { resolveBusinessTz } from '@/core/businessDay';
import { getCachedCountry, getCachedUserId } from '@/core/identity';
import { logFailedRead } from '@/core/logging/failedRead';
import { fetchHistoryTotals } from './historyData';
import { computeWeeklyAverage, getTaxYearStart, getWeeksElapsed } from './weeklyAverage';

/** Null while unknown, and when nothing was paid. */
type Income = Record<'yearToDate' | 'weeklyAverage', number | null>;

const NONE: Income = { yearToDate: null, weeklyAverage: null };

/** What was paid since the tax year began. It loads only when `fetchWeeklyAverage` is called, which never throws. */
export function useWeeklyAverage() {
  const [state, setState] = useState({ ...NONE, loading: false });
  const calls = useRef(0);

  const fetchWeeklyAverage = useCallback(async (): Promise<void> => {
    const call = ++calls.current;
    setState((before) => ({ ...before, loading: true }));
    const income = await loadIncome().catch((failure) => {
      if (call === calls.current) logFailedRead('weekly_average_fetch', failure);
      return NONE;
    });
    if (call === calls.current) setState({ ...income, loading: false });
  }, []);

  return { ...state, fetchWeeklyAverage };
}

async function loadIncome(): Promise<Income> {
  if (!getCachedUserId()) throw new Error('session_unavailable');
  const now = Temporal.Now.zonedDateTimeISO(resolveBusinessTz());
  const start = getTaxYearStart(getCachedCountry(), now);
  const { stats } = await fetchHistoryTotals({
    p_search: '',
    p_status: 'paid',
    p_from: start.toPlainDate().toString(),
    p_to: now.toPlainDate().toString(),
  });
  if (stats.paid <= 0) return NONE;
  const weeklyAverage = computeWeeklyAverage(stats.paid, getWeeksElapsed(start, now));
  return { yearToDate: stats.paid, weeklyAverage };
}
