import { totalMinutes } from '../../../../supabase/functions/_shared/minutesOrUsual';
import { wholeAmount } from '@/core/money';
import { t, tPlural } from '@/i18n/messages';
import { sumOfPrices } from '@/jobs/prices';
import { formatHours } from '@/scheduling/capacity';
import type { WorkloadJob } from '@/scheduling/quickAddWorkload';

export interface DayLoad {
  count: number;
  revenue: number;
  minutes: number;
}

export const dayLoadOf = (jobs: readonly Pick<WorkloadJob, 'price' | 'duration_minutes'>[]): DayLoad => ({
  count: jobs.length,
  revenue: sumOfPrices(jobs),
  minutes: totalMinutes(jobs),
});

/** "3 jobs · $241 · ~2h 15m" */
export function dayLoadText({ count, revenue, minutes }: DayLoad): string {
  if (!count) return t('quickAdd.noJobsBooked');
  return [
    tPlural('quickAdd.jobsBooked', count),
    revenue > 0 && wholeAmount(revenue),
    minutes > 0 && `~${formatHours(minutes)}`,
  ]
    .filter(Boolean)
    .join(' · ');
}
