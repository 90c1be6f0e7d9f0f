import { useRef } from 'react';
import { Keyboard } from 'react-native';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { longToast } from '@/core/dialogs';
import { breadcrumb } from '@/core/logging/breadcrumbs';
import { confirmCharge } from '../../charging/confirmCharge';
import { toEngineItems } from '../../financials';
import type { DeliveryMode } from '../../types';
import { askToCharge } from './run/askToCharge';
import { retryFinalize, runWizard, sendInstead } from './run/runWizard';
import type { Finished, Reporter, RunEnd, RunInput, SavedRun } from './run/types';
import type {
  DeliveryOptions,
  InvoiceWizardInput,
  RunResults,
  WizardData,
  WizardProcessing,
  WizardStep,
} from './types';
import { useResettingState } from './useResettingState';

interface Held extends RunResults {
  /** The run that has stopped after saving. */
  stopped: SavedRun | null;
}

const NO_RUN: Held = {
  stopped: null,
  deliveryMethod: null,
  subSteps: [],
  doneMessage: '',
  chargeResultState: null,
  invoiceIdState: null,
  linksResultState: null,
  pdfUrlState: null,
  isDraftResult: false,
};

interface ProcessingInput {
  input: InvoiceWizardInput;
  data: WizardData;
  loadId: number;
  isQuoteRow: boolean;
  step: WizardStep;
  setStep: (step: WizardStep) => void;
}

/** Starts the runs of `run/`, one at a time, and holds what they report. */
export function useWizardProcessing(
  wizard: ProcessingInput,
): WizardProcessing & { isRunning: () => boolean } {
  const { input, data, loadId, step, setStep } = wizard;
  const [{ stopped, ...results }, show] = useResettingState(loadId, NO_RUN);
  /** The `loadId` of the document that is being processed. */
  const runningFor = useRef<number>(null);
  const isRunning = useStableCallback(() => runningFor.current === loadId);

  const report: Reporter = {
    show,
    mark: (key, status, error) =>
      show(({ subSteps }) => ({
        subSteps: subSteps.map((subStep) => (subStep.key === key ? { ...subStep, status, error } : subStep)),
      })),
  };

  const tellOpener = useStableCallback(({ chargedJob, wasEmailed, tellsSent }: Finished) => {
    if (chargedJob) input.onChargeSuccess?.(chargedJob);
    if (wasEmailed) input.onInvoiceDelivered?.();
    if (tellsSent) input.onInvoiceSent?.();
  });

  const tellStopped = useStableCallback(() => input.onRunStopped?.());

  async function alone(run: () => Promise<RunEnd>): Promise<void> {
    if (isRunning()) return;
    runningFor.current = loadId;
    setStep('processing');
    const end = await run().finally(() => {
      if (runningFor.current === loadId) runningFor.current = null;
    });
    if (end.kind === 'unsaved') {
      setStep(step);
      tellStopped();
      longToast(end.message, 'error');
    } else if (end.kind === 'overtaken') {
      if (end.keepsEdits) setStep(step);
      else data.retryLoad();
      tellStopped();
    } else if (end.kind === 'stopped') {
      show({ stopped: end.run });
      tellStopped();
    } else {
      show({ stopped: null, doneMessage: end.message });
      setStep('done');
      tellOpener(end);
    }
  }

  const start = (run: RunInput) =>
    alone(() => {
      const { delivery, request } = run;
      breadcrumb('action', 'invoice_processing_start', { delivery, jobId: request.job.id });
      Keyboard.dismiss();
      show({ ...NO_RUN, deliveryMethod: delivery });
      return runWizard(run, report);
    });

  // Stable callbacks read the wizard's latest state, which may have changed while the caller showed a dialog.
  const runProcessing = useStableCallback(async (delivery: DeliveryMode, options?: DeliveryOptions) => {
    const run = runInputOf(wizard, delivery, options);
    if (run) await start(run);
  });

  const handleDeliverySelect = useStableCallback(
    async (delivery: DeliveryMode, options?: DeliveryOptions) => {
      const run = runInputOf(wizard, delivery, options);
      if (!run || !input.profile) return null;
      const hold =
        delivery === 'charge'
          ? await askToCharge(data.chargeFinancials.clientPays, {
              client: run.request.job.clients,
              profile: input.profile,
              authority: data.authority,
            })
          : null;
      if (!hold) void start(run);
      return hold;
    },
  );

  const confirmWhaleCharge = useStableCallback(async () => {
    const run = runInputOf(wizard, 'charge');
    if (!run || !(await confirmCharge())) return false;
    void start(run);
    return true;
  });

  const retrySubStep = useStableCallback(async () => {
    if (stopped) await alone(() => retryFinalize(stopped, report));
  });

  const sendInsteadAfterFailure = useStableCallback(async () => {
    const { hasEmail, emailUndelivered, defaultChannel } = data;
    const channel = hasEmail && !emailUndelivered ? 'email' : defaultChannel;
    if (stopped) await alone(() => sendInstead(stopped, channel, report));
  });

  const { subSteps } = results;
  return {
    ...results,
    allSubStepsDone: subSteps.length > 0 && subSteps.every(({ status }) => status === 'done'),
    hasFailedSubSteps: subSteps.some(({ status }) => status === 'failed'),
    isRunning,
    runProcessing,
    handleDeliverySelect,
    confirmWhaleCharge,
    retrySubStep,
    sendInsteadAfterFailure,
  };
}

/** Null if nothing is loaded yet, or if a quote would be charged. */
function runInputOf(
  wizard: ProcessingInput,
  delivery: DeliveryMode,
  options?: DeliveryOptions,
): RunInput | null {
  const { input, data, isQuoteRow: isQuote } = wizard;
  const { activeJob: job, financials, isTaxInclusive, gstFree, canUseStripe, appendTarget } = data;
  const { visible, profile } = input;
  if (!visible || !data.dataReady || !job || !profile || (isQuote && delivery === 'charge')) return null;
  const request = {
    job,
    loaded: data.saved,
    profile,
    items: toEngineItems(data.effectiveItems),
    financials,
    isTaxInclusive,
    invoiceNote: data.invoiceNote.trim() || undefined,
    storedNote: data.storedNote,
    gstFree,
    isQuote,
    quoteValidity: isQuote ? options?.quoteValidity : null,
  };
  return { delivery, request, canUseStripe, appendTarget };
}
