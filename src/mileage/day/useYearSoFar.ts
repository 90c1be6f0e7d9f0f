import { useState } from 'react';
import { useLoad } from '@/app/ui/useLoad';
import { loadMileageSummary } from '@/utils/mileage/tripData';

/**
 * The year's figures up to today, loaded when first shown and again when `changes` grows. Undefined while they load.
 * `summary` is null if that fails.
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
