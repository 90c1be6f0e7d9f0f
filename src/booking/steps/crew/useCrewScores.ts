import { useLoad } from '@/app/ui/useLoad';
import { useSameValue } from '@/app/ui/useSameValue';
import { useStableCallback } from '@/app/ui/useStableCallback';
import type { OperatorBestDay } from '@/scheduling/bestDays';
import { type CrewSearch, scoreCrew } from './crewScores';

/** Scores again when the question changes. Only the latest scoring counts; if it fails, the earlier rows stay. */
export function useCrewScores(asked: CrewSearch, onScored: (rows: OperatorBestDay[]) => void) {
  const question = useSameValue(asked);
  const tell = useStableCallback(onScored);
  const { latest, failure, isLoading, reload } = useLoad(
    async (isCurrent) => {
      if (!question.routeDirection) return [];
      const rows = await scoreCrew(question).catch((error: Error) => {
        if (isCurrent()) console.warn('[StepCrew] Fetch error:', error.message);
        throw error;
      });
      if (isCurrent()) tell(rows);
      return rows;
    },
    [question, tell],
  );
  // The scoring waits until the wizard has read the route's direction.
  const isWaiting = isLoading || !question.routeDirection;
  return { rows: latest ?? [], isLoading: isWaiting, hasFailed: !!failure && !isWaiting, retry: reload };
}
