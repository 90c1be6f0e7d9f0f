import { hasCrew, seasonalTerms } from './derived';
import type { Wizard, WizardStep } from './types';

const STEPS: WizardStep[] = ['client', 'service', 'frequency', 'crew', 'date', 'time', 'seasonEnd', 'review'];

/** From 1, for the log, the draft and the progress bar. Without a crew, the crew's step isn't counted. */
export function stepNumber(step: WizardStep, withCrew: boolean): number {
  const index = STEPS.indexOf(step);
  return !withCrew && index > STEPS.indexOf('crew') ? index : index + 1;
}

/**
 * Returns "date" if there is no crew, or if the rescheduled visit already has a member. While the team is still
 * loading, returns "crew": without that step, the job would go to the signed-in member.
 */
export const firstDayStep = (w: Wizard): 'crew' | 'date' =>
  (hasCrew(w) || !w.store.get().crewReady) && !w.props.jobToReschedule?.assigned_to ? 'crew' : 'date';

/** The step that replaces the crew's step if there is no crew. The day of an accepted season is already agreed. */
export const stepWithoutCrew = (w: Wizard): 'date' | 'time' => (seasonalTerms(w) ? 'time' : 'date');

const isOnce = (w: Wizard): boolean => w.store.get().isOneOff || !!w.props.extraForInvoice;

function afterService(w: Wizard): WizardStep {
  if (seasonalTerms(w)) return firstDayStep(w) === 'crew' ? 'crew' : stepWithoutCrew(w);
  if (w.props.jobToReschedule) return firstDayStep(w);
  return isOnce(w) && !w.store.get().isSeasonalQuote ? firstDayStep(w) : 'frequency';
}

/** "close" after the last step. After the service, a plain quote continues with a `quoteStage` instead. */
export function stepAfter(step: WizardStep, w: Wizard): WizardStep | 'close' {
  switch (step) {
    case 'client':
      return 'service';
    case 'service':
      return afterService(w);
    case 'frequency':
      return firstDayStep(w);
    case 'crew':
      return 'date';
    case 'date':
      return 'time';
    case 'time':
      return w.props.seasonalMode ? 'seasonEnd' : 'close';
    case 'seasonEnd':
      return 'review';
    case 'review':
      return 'close';
  }
}

function beforeDays(w: Wizard): WizardStep | 'close' {
  if (w.props.jobToReschedule) return 'close';
  return isOnce(w) && !w.store.get().isSeasonalQuote ? 'service' : 'frequency';
}

/** "close" before the first step of the mode. */
export function stepBefore(step: WizardStep, w: Wizard): WizardStep | 'close' {
  switch (step) {
    case 'client':
      return 'close';
    case 'service':
      return w.props.initialClient ? 'close' : 'client';
    case 'frequency':
      return w.props.jobToReschedule ? 'close' : 'service';
    case 'crew':
      return beforeDays(w);
    case 'date':
      return firstDayStep(w) === 'crew' ? 'crew' : beforeDays(w);
    case 'time':
      return w.store.get().orderReceipt ? 'time' : 'date';
    case 'seasonEnd':
      return 'time';
    case 'review':
      return 'seasonEnd';
  }
}
