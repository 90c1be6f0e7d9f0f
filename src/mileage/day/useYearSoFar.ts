import { useState } from 'react';
import { useLoad } from '@/app/ui/useLoad';
import { loadMileageSummary } from '@/utils/mileage/tripData';

/**
 * The year's figures up to today, read when they are first shown, and again after another change. Undefined while they
 * are on their way; their `summary` is null when they can't be had.
 */
export function useYearSoFar(today: string, isShown: boolean, changes: number) {
  const [asked, setAsked] = useState<number | null>(null);
  if (isShown && asked !== changes) setAsked(changes);
  const { data } = useLoad(
    async () =>
      asked === null ? undefined : { summary: await loadMileageSummary(`${today.slice(0, 4)}-01-01`, today) },
    [asked, today],
  );
  return data;
}
