/*
 * Joins the wizard's data, processing and exit into the one state that its screens use, and
 * decides which step is shown. `useWizardData` supplies a `loadId` that resets the step with each
 * new load. Processing gets the data and can move the step, and its `isRunning` goes to the exit
 * hook so that the wizard can't close during a run. Effects move a complete set of lines on to
 * review and log the views.
 */
import { useEffect } from 'react';
import { breadcrumb } from '@/core/logging/breadcrumbs';
import { logger, VIEW } from '@/core/logging/logger';
import { getFocusedField } from '@/platform/keyboard';
import { isMeaningful } from '../../lines/lineItems';
import type { InvoiceWizardInput, InvoiceWizardState, WizardStep } from './types';
import { useInvoiceWizardExit } from './useInvoiceWizardExit';
import { useResettingState } from './useResettingState';
import { useWizardData } from './useWizardData';
import { useWizardProcessing } from './useWizardProcessing';

/**
 * 'processing' and 'done' have neither `next` nor `back`, so `goNext` and `goBack` don't move the
 * user from there.
 */
const STEPS: Record<WizardStep, { view: string; progress: number; next?: WizardStep; back?: WizardStep }> = {
  lineItems: { view: VIEW.invoiceLineItems, progress: 1 / 3, next: 'review' },
  review: { view: VIEW.invoiceReview, progress: 2 / 3, next: 'delivery', back: 'lineItems' },
  delivery: { view: VIEW.invoiceDelivery, progress: 2 / 3, back: 'review' },
  processing: { view: VIEW.invoiceProcessing, progress: 1 },
  done: { view: VIEW.invoiceDone, progress: 1 },
};

const FOCUS_CHECK_MS = 250;

export function useInvoiceWizardState(input: InvoiceWizardInput): InvoiceWizardState {
  const { visible, profile, mode, hasUnsavedExtras, onClose, onInvoiceSent, onNavigateToClient } = input;
  const { data, loadId, start, isQuoteRow, isEdited } = useWizardData(input);

  const [{ movedTo }, move] = useResettingState<{ movedTo?: WizardStep }>(loadId, {});
  // The user's own move wins over the step that the load chose. A new `loadId` empties `movedTo`,
  // so the wizard starts again at the loaded step.
  const step = movedTo ?? start?.step ?? 'lineItems';
  const setStep = (to: WizardStep) => move({ movedTo: to });
  const { view, progress, next, back } = STEPS[step];

  const { isRunning, ...processing } = useWizardProcessing({
    input,
    data,
    loadId,
    isQuoteRow,
    step,
    setStep,
  });
  const isAnythingEdited = () => isEdited || !!hasUnsavedExtras?.();
  const exit = useInvoiceWizardExit({ visible, step, isAnythingEdited, isRunning, onClose, onInvoiceSent });

  // A line that is still blank has just been added, and is about to be filled in.
  const areLinesComplete = data.canProceedFromLineItems && data.lines.every(isMeaningful);
  // `!movedTo` limits this to the first pass: going back from review sets `movedTo` to
  // 'lineItems', and the user can then edit without being sent forward again.
  const isDueToAdvance =
    visible && !!start?.advancesItself && !movedTo && step === 'lineItems' && areLinesComplete;
  useEffect(() => {
    if (!isDueToAdvance) return;
    // The lines are complete at the first digit of a price, so wait until the user leaves the fields.
    const timer = setInterval(() => getFocusedField() || move({ movedTo: 'review' }), FOCUS_CHECK_MS);
    return () => clearInterval(timer);
  }, [isDueToAdvance, move]);

  useEffect(() => {
    if (visible) breadcrumb('action', 'invoice_wizard_open', { mode });
  }, [visible, mode]);

  // A view is logged only once the data are ready, and its end when the step changes or the wizard
  // is hidden.
  const isStepShown = visible && data.dataReady;
  useEffect(() => {
    if (!isStepShown) return;
    logger.view(view, { mode });
    return () => logger.viewEnd(view);
  }, [isStepShown, view, mode]);

  return {
    ...data,
    ...processing,
    ...exit,
    profile,
    mode: start?.mode ?? mode,
    onNavigateToClient,
    step,
    setStep,
    progress,
    goNext() {
      breadcrumb('action', 'wizard_next', { from: step });
      if (next) setStep(next);
    },
    goBack() {
      if (back) setStep(back);
    },
    switchToSend: () => setStep('review'),
  };
}
