import { confirmDialog } from '@/core/dialogs';
import { useBusy } from '@/app/ui/useOneAtATime';
import { t } from '@/i18n/messages';
import type { Card } from './card';

export interface MainAction {
  /** Does the card's action. For "done_invoice", it only marks the job done. */
  press?: () => void;
  /** Only for "done_invoice": what the Invoice button does. */
  pressInvoice?: () => void;
  isCharging: boolean;
}

export function useMainAction(card: Card): MainAction {
  const { action, crew, onCompleteDone, onCompleteBill, onCompleteCharge, onUncomplete, onInvoice } = card;
  const [isCharging, whileCharging] = useBusy();

  async function handleChargePress(): Promise<void> {
    // If the charge fails, the host tells the user.
    if (onCompleteCharge) await whileCharging(async () => onCompleteCharge()).catch(() => {});
  }

  function handleDonePrimary(): void {
    const { primary } = card.status;
    if (primary === 'restore') onUncomplete?.();
    else if (primary === 'charge') void handleChargePress();
    else if (primary === 'invoice' || primary === 'view_invoice') onInvoice?.();
  }

  if (!action) return { isCharging };
  if (action === 'done' || action === 'done_invoice') {
    const bill = action === 'done_invoice' ? (onCompleteBill ?? onCompleteDone) : undefined;
    return { press: withoutEvent(onCompleteDone), pressInvoice: withoutEvent(bill), isCharging };
  }
  return { press: crew ? () => void confirmUndo(card) : handleDonePrimary, isCharging };
}

/** Keeps a button's press event from the host's callback, which might take it for an argument. */
const withoutEvent = (callback?: () => void) => callback && (() => callback());

async function confirmUndo({ item, onUncomplete }: Card): Promise<void> {
  if (!onUncomplete) return;
  const isSure = await confirmDialog({
    title: t(item.status === 'completed' ? 'jobCard.undoCompletionTitle' : 'jobCard.undoSkipTitle'),
    message: t('jobCard.undoBackToPending'),
    confirmText: t('common.undo'),
    destructive: true,
  });
  if (isSure) onUncomplete();
}
