import { useEffect, useState } from 'react';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { logger } from '@/core/logging/logger';
import type { FeedPayment } from '../../types';
import { useBankFeedWalkthrough } from '../useWalkthrough';
import { LAST_STEP, stepAfter, type StepId, STEPS } from './steps';
import { useScrollPlaces } from './useScrollPlaces';
import { useSampleNotification } from './useSampleNotification';

export type Tour = ReturnType<typeof useTour>;

/**
 * The American sample and the steps of its tour. Each tap on the sample's notice passes a new `arrival`, and the screen
 * then shows the payment that the notice was about.
 */
export function useTour(arrival: object | undefined) {
  const sample = useBankFeedWalkthrough();
  const notice = useSampleNotification();
  const places = useScrollPlaces<StepId | 'featured'>();
  const [isIntro, setIsIntro] = useState(!arrival);
  /** An index of `STEPS`. */
  const [step, setStep] = useState<number | null>(null);
  const [runs, setRuns] = useState(0);
  const [picking, setPicking] = useState<FeedPayment | null>(null);

  const scrollTo = useStableCallback(places.scrollTo);
  useEffect(() => (step === null ? undefined : scrollTo(STEPS[step]!.id)), [step, scrollTo]);

  function stop(): void {
    setStep(null);
    setPicking(null);
  }
  const [lastArrival, setLastArrival] = useState(arrival);
  if (arrival !== lastArrival) {
    setLastArrival(arrival);
    setIsIntro(isIntro && !arrival);
    stop();
  }
  useEffect(() => (arrival ? scrollTo('featured') : undefined), [arrival, scrollTo]);

  function goTo(next: number): void {
    logger.logEvent('bank_feed_walkthrough_step', { step: next + 1 });
    setStep(next);
  }

  function finish(completed: boolean): void {
    logger.logEvent('bank_feed_walkthrough_done', { completed });
    setStep(null);
  }

  function start(): void {
    sample.reset();
    notice.clear();
    setPicking(null);
    setRuns(runs + 1);
    setIsIntro(false);
    goTo(0);
  }

  function next(): void {
    if (step === null) return;
    if (step >= LAST_STEP) finish(true);
    else goTo(stepAfter(step, sample.counts.needsYes));
  }

  return {
    sample,
    notice,
    places,
    isIntro,
    step,
    isAt: (id: StepId) => step !== null && STEPS[step]!.id === id,
    /** How often the tour was started. */
    runs,
    picking,
    setPicking,
    lookAround: () => setIsIntro(false),
    start,
    next,
    skip: () => finish(false),
    /** Ends the steps and closes the sheet. */
    stop,
  };
}
