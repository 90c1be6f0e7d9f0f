import { useEffect } from 'react';
import type { SeriesGuard } from '../steps/time/types';
import { selectedProperty } from '../derived';
import { useWizardState } from '../store';
import type { Wizard } from '../types';
import { forgetSeasonalSeries, isAtSeasonReview, runSeasonalSeriesCheck } from './seasonalSeries';
import { forgetSeries, runSeriesCheck, seriesGuardApplies, seriesGuardOf } from './seriesGuard';

interface Check {
  applies: (w: Wizard) => boolean;
  run: (w: Wizard, isCurrent: () => boolean) => Promise<void>;
  forget: (w: Wizard) => void;
}

const AT_TIME_STEP: Check = { applies: seriesGuardApplies, run: runSeriesCheck, forget: forgetSeries };
const AT_REVIEW: Check = {
  applies: isAtSeasonReview,
  run: runSeasonalSeriesCheck,
  forget: forgetSeasonalSeries,
};

/** Looks for a series that the client already has, at the time step and at a season's review. */
export function useSeriesGuard(w: Wizard): SeriesGuard | undefined {
  const { client, serviceName, frequency, date, seriesRetries, seasonalSeriesRetries } = useWizardState(w);
  const booking = [client?.id, selectedProperty(w)?.id, serviceName, frequency, date];
  useCheck(w, AT_TIME_STEP, JSON.stringify([booking, seriesRetries]));
  useCheck(w, AT_REVIEW, JSON.stringify([booking, seasonalSeriesRetries]));
  return seriesGuardOf(w);
}

/** Runs the check while it applies, and again when `inputs` change. */
function useCheck(w: Wizard, check: Check, inputs: string): void {
  const applies = check.applies(w);
  useEffect(() => {
    if (!applies) return undefined;
    let isCurrent = true;
    void check.run(w, () => isCurrent && w.isOpen());
    return () => {
      isCurrent = false;
      check.forget(w);
    };
  }, [w, check, applies, inputs]);
}
