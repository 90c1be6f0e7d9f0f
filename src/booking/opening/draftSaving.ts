import { hasCrew, selectedProperty } from '../derived';
import {
  clearDraftOfBooking,
  clearQuickAddDraft,
  type QuickAddDraft,
  saveQuickAddDraft,
} from '../records/draft';
import { savesEnded } from '../saving';
import { stepNumber } from '../stepOrder';
import type { Wizard, WizardState } from '../types';

const FIELDS = [
  'bookingId',
  'newQuoteId',
  'sentService',
  'client',
  'selectedLocationId',
  'serviceName',
  'duration',
  'notes',
  'serviceNotes',
  'frequency',
  'defaultFrequency',
  'isOneOff',
  'endCondition',
  'lines',
  'seasonal',
  'billingDay',
  'isQuote',
  'isSeasonalQuote',
  'selectedQuoteId',
  'assignedTo',
  'date',
  'manualTimeEnabled',
  'manualTimeText',
  'orderReceipt',
  'bushNoteId',
] as const satisfies (keyof WizardState & keyof QuickAddDraft)[];

function draftOf(w: Wizard): Omit<QuickAddDraft, 'savedAt'> {
  const state = w.store.get();
  return {
    ...Object.fromEntries(FIELDS.map((name) => [name, state[name]])),
    selectedProperty: selectedProperty(w),
    step: stepNumber(state.step, hasCrew(w)),
  };
}

/** Saves the draft now, if this booking keeps one, even after the wizard was closed. Never fails. */
export async function keepDraft(w: Wizard): Promise<void> {
  if (wantsDraft(w.store.get())) await saveQuickAddDraft({ ...draftOf(w), savedAt: Date.now() });
}

function wantsDraft(state: WizardState): boolean {
  const { orderReceipt, bookingId, client, serviceName, lines } = state;
  if (!state.draftEligible || state.draftOfferPending || state.recoveryLoad !== 'ready') return false;
  // A draft must not combine an earlier booking's receipt with this booking's entries.
  if (isQuoteSaved(state) || (orderReceipt && orderReceipt.jobId !== bookingId)) return false;
  return !!client || !!serviceName.trim() || lines.length > 0;
}

const isQuoteSaved = ({ createdQuote, siteVisit, quoteStage }: WizardState): boolean =>
  !!createdQuote || !!siteVisit || quoteStage === 'done';

/**
 * Saves the draft when its entries change, and removes it once its booking is finished. Returns the function that stops
 * this.
 */
export function autosaveDraft(w: Wizard): () => void {
  let saved = '';
  let held = w.store.get().orderReceipt;

  return w.store.subscribe(() => {
    const state = w.store.get();
    const entries = wantsDraft(state) ? JSON.stringify(draftOf(w)) : '';
    if (held && !state.orderReceipt) void clearDraftOfBooking(held.jobId);
    else if (entries !== saved && w.isOpen()) void keepDraft(w);
    saved = entries;
    held = state.orderReceipt;
  });
}

/**
 * Removes the draft, unless its booking still has to be finished, or the draft hasn't been offered yet. Waits for a
 * running save, which may still need the draft.
 */
export async function dropDraftOnClose(w: Wizard): Promise<void> {
  const { draftEligible, draftOfferPending, recoveryLoad, orderReceipt: held } = w.store.get();
  await savesEnded();
  if (w.store.get().orderReceipt) return;
  if (draftEligible && !draftOfferPending && recoveryLoad === 'ready') await clearQuickAddDraft();
  else if (held) await clearDraftOfBooking(held.jobId);
}
