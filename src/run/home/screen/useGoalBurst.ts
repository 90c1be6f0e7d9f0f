import { useEffect, useLayoutEffect, useRef } from 'react';
import { t } from '@/i18n/messages';
import type { HomeScope } from '../scope';

/** Celebrates when a job reaches today's goal, not when the user opens a run that has reached it. */
export function useGoalBurst({ data, day, isToday, filter, toasts }: HomeScope, earned: number): void {
  const { userProfile, hasDayJobs, dailyRevenueGoal: goal } = data;
  const { triggerConfetti, showToast, showConfetti, toastMessage } = toasts;
  const key = `${userProfile?.id ?? 'anon'}:${day}:earnedGoal`;
  // Celebrates only while `view` stays the same. The first load changes `view`, as it can bring jobs finished earlier.
  const view = userProfile && hasDayJobs ? `${key}:${filter}:${goal}:${data.loadCount > 0}` : null;
  const isReached = goal > 0 && earned >= goal;
  const seen = useRef({ view, isReached });
  const celebrated = useRef<string>(undefined);

  useEffect(() => {
    const before = seen.current;
    seen.current = { view, isReached };
    const isNews = view && view === before.view && isReached && !before.isReached;
    if (!isNews || !isToday || celebrated.current === key) return;
    celebrated.current = key;
    triggerConfetti(key);
    showToast(t('home.dailyGoalEarned'));
  }, [view, key, isReached, isToday, triggerConfetti, showToast]);

  // The toast about the completed job comes a moment later, and would replace the one about the goal.
  const isDrowned = showConfetti && toastMessage === t('home.jobComplete');
  useLayoutEffect(() => {
    if (isDrowned) showToast(t('home.dailyGoalEarned'));
  }, [isDrowned, showToast]);
}
