/*
 * Guards each way of closing the wizard and tells the screen that opened it. A ref holds one
 * object per showing, which marks the wizard as open and also lets a late reply be matched to the
 * showing that asked. `handleClose` goes through `closeForNavigation`, which asks before edits are
 * lost; `handleDone` closes without asking. Both end in `close`.
 */
import { useLayoutEffect, useRef } from 'react';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { confirmDialog } from '@/core/dialogs';
import { breadcrumb } from '@/core/logging/breadcrumbs';
import { t } from '@/i18n/messages';
import type { WizardExit, WizardStep } from './types';

interface ExitInput {
  visible: boolean;
  step: WizardStep;
  isAnythingEdited: () => boolean;
  isRunning: () => boolean;
  onClose: () => void;
  onInvoiceSent?: () => void;
}

const EDITING_STEPS: readonly WizardStep[] = ['lineItems', 'review', 'delivery'];

const confirmDiscard = () =>
  confirmDialog({
    title: t('invoiceWizard.discardTitle'),
    message: t('invoiceWizard.discardBody'),
    confirmText: t('invoiceWizard.discardConfirm'),
    cancelText: t('invoiceWizard.discardKeep'),
    destructive: true,
  });

/** The ways out of the wizard. It can't close twice, nor while it saves or sends. */
export function useInvoiceWizardExit(input: ExitInput): WizardExit {
  const { visible, step, isAnythingEdited, isRunning, onClose, onInvoiceSent } = input;
  /** A new object each time that the wizard is shown. Null while it is hidden or closed. */
  const showing = useRef<{ isAsking: boolean }>(null);
  useLayoutEffect(() => {
    showing.current = visible ? { isAsking: false } : null;
    // Clearing the ref on unmount too means that a question still open then can't close anything
    // afterwards.
    return () => void (showing.current = null);
  }, [visible]);

  const close = useStableCallback((isFinished: boolean) => {
    // Cleared before the callbacks run, so a callback that tries to close again finds the wizard
    // already closed.
    showing.current = null;
    if (isFinished) onInvoiceSent?.();
    onClose();
  });

  const closeForNavigation = useStableCallback(async (afterwards?: () => void): Promise<boolean> => {
    const asked = showing.current;
    if (!asked || asked.isAsking || isRunning()) return false;
    breadcrumb('action', 'wizard_close', { step });
    if (EDITING_STEPS.includes(step) && isAnythingEdited()) {
      asked.isAsking = true;
      const discards = await confirmDiscard().finally(() => (asked.isAsking = false));
      // While the question was open, the wizard may have been hidden, shown again as a new object,
      // or started a run, so a yes counts only if none of this has happened.
      if (!discards || showing.current !== asked || isRunning()) return false;
    }
    // Leaving from the 'done' step counts as finished, so `onInvoiceSent` is called just as with
    // `handleDone`.
    close(step === 'done');
    afterwards?.();
    return true;
  });

  const handleClose = useStableCallback(() => closeForNavigation());

  const handleDone = useStableCallback(() => {
    if (!showing.current || isRunning()) return;
    breadcrumb('action', 'wizard_done');
    close(true);
  });

  return { handleClose, handleDone, closeForNavigation };
}
