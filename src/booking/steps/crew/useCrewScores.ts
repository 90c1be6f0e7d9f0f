import { useEffect, useMemo, useReducer, useState } from 'react';
import { useSameValue } from '@/app/ui/useSameValue';
import { useStableCallback } from '@/app/ui/useStableCallback';
import type { OperatorBestDay } from '@/scheduling/bestDays';
import { type CrewSearch, scoreCrew } from './crewScores';

interface Scored {
  /** The scoring that ended last. */
  run?: object;
  rows: OperatorBestDay[];
  hasFailed: boolean;
}

/** Scores again when the question changes. Only the latest scoring counts; if it fails, the earlier rows stay. */
export function useCrewScores(asked: CrewSearch, onScored: (rows: OperatorBestDay[]) => void) {
  const question = useSameValue(asked);
  const [retries, retry] = useReducer((count: number) => count + 1, 0);
  const run = useMemo(() => ({ question, retries }), [question, retries]);
  const [scored, setScored] = useState<Scored>({ rows: [], hasFailed: false });
  const tell = useStableCallback(onScored);

  useEffect(() => {
    if (!run.question.routeDirection) return;
    let isLatest = true;
    scoreCrew(run.question).then(
      (rows) => {
        if (!isLatest) return;
        setScored({ run, rows, hasFailed: false });
        tell(rows);
      },
      (failure: Error) => {
        if (!isLatest) return;
        console.warn('[StepCrew] Fetch error:', failure.message);
        setScored(({ rows }) => ({ run, rows, hasFailed: true }));
      },
    );
    return () => void (isLatest = false);
  }, [run, tell]);

  const isLoading = scored.run !== run;
  return { rows: scored.rows, isLoading, hasFailed: scored.hasFailed && !isLoading, retry };
}
