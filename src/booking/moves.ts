import { getBusinessToday } from '@/core/businessDay';
import { generateLocalUuid } from '@/core/net';
import { t } from '@/i18n/messages';
import { minutesToClock } from '@/scheduling/locks/jobLocks';
import { defaultSeasonFinish } from '@/seasonal/schedule';
import { lockedDate, manualTimeError, seasonalTerms, showsNotesFields, siteVisitOf } from './derived';
import { firstDayStep, stepAfter, stepBefore } from './stepOrder';
import type { BookingClient, Wizard, WizardState, WizardStep } from './types';

// What the owner's taps do to the wizard.

/** While a booking is being saved or still has to be finished, the owner can't change it. */
function isLocked(w: Wizard): boolean {
  const { saving, orderReceipt, pendingSeasonal } = w.store.get();
  return saving || !!orderReceipt || !!pendingSeasonal;
}

export function editUnlessLocked(w: Wizard, patch: Partial<WizardState>): void {
  if (!isLocked(w)) w.store.set(patch);
}

export function goTo(w: Wizard, step: WizardStep | 'close'): void {
  if (step === 'close') w.props.onClose();
  else editUnlessLocked(w, { step, stepMessage: null });
}

export const goNext = (w: Wizard): void => goTo(w, stepAfter(w.store.get().step, w));

export function goBack(w: Wizard): void {
  const { step } = w.store.get();
  if (siteVisitOf(w) && step === firstDayStep(w)) w.store.set({ quoteStage: 'visit_choice' });
  else goTo(w, stepBefore(step, w));
}

/** Once a quote is saved, its client can't be changed: otherwise, the quote's link would be sent to another client. */
export function canChangeClient(w: Wizard): boolean {
  const { initialClient, jobToReschedule, extraForInvoice } = w.props;
  return (
    !initialClient && !jobToReschedule && !extraForInvoice && !w.store.get().createdQuote && !isLocked(w)
  );
}

export function chooseClient(w: Wizard, client: BookingClient): void {
  const isOther = w.store.get().client?.id !== client.id;
  if (isOther) chooseQuote(w, null);
  const before = w.store.get();
  // These values belong to the previous client, as the quote does.
  const left = isOther && {
    // A resumed draft's job may already be saved under the old id.
    bookingId: generateLocalUuid(),
    selectedLocationId: null,
    clientFrequency: null,
    ...(before.frequency === before.clientFrequency && { frequency: null }),
  };
  const notes = withNoteAddress(before.notes, w.props.bushData?.address, client.address_text);
  w.store.set({ client, notes, ...left });
  goTo(w, 'service');
}

/** Adds the offline note's address to the job's notes, once, if the job is booked at another address. */
export function withNoteAddress(notes: string, noted?: string | null, booked?: string | null): string {
  const address = noted?.trim();
  if (!address || address.toLowerCase() === booked?.trim().toLowerCase()) return notes;
  const line = t('bush.noteAddress', { address });
  return notes.includes(line) ? notes : [notes.trim(), line].filter(Boolean).join('\n');
}

/** Also puts the quote's description into the notes, in place of the previous quote's. Notes that the user typed stay. */
export function chooseQuote(w: Wizard, selectedQuoteId: string | null, description = ''): void {
  const before = w.store.get();
  // An accepted season keeps its quote, or the server would create a second plan.
  if (seasonalTerms(w) || selectedQuoteId === before.selectedQuoteId) return;
  // Where the wizard doesn't show the notes, nobody could check the description before it is saved.
  const notes = showsNotesFields(w) ? description : '';
  const isTyped = before.notes && before.notes !== before.serviceNotes;
  w.store.set({ selectedQuoteId, ...(!isTyped && { notes, serviceNotes: notes }) });
}

export function leaveService(w: Wizard): void {
  const { isQuote, isSeasonalQuote } = w.store.get();
  const keepsRhythm = !!seasonalTerms(w) || !!w.props.jobToReschedule;
  if (isQuote && !isSeasonalQuote && !keepsRhythm) return w.store.set({ quoteStage: 'visit_choice' });
  const next = stepAfter('service', w);
  if (next !== 'frequency' && !keepsRhythm) w.store.set({ frequency: null });
  goTo(w, next);
}

export function leaveFrequency(
  w: Wizard,
  { frequency, endCondition, seasonal }: Pick<WizardState, 'frequency' | 'endCondition' | 'seasonal'>,
): void {
  // A season ends at `finish`, which is chosen later.
  w.store.set(seasonal ? { frequency, seasonal } : { frequency, seasonal, endCondition });
  // Otherwise the step would preselect them again for whoever comes back to it after choosing a one-off job.
  if (!frequency) w.store.set({ defaultFrequency: null, clientFrequency: null });
  goNext(w);
}

export function chooseCrew(w: Wizard, assignedTo: string, bestDay?: string | null): void {
  w.store.set(bestDay && !lockedDate(w) ? { assignedTo, date: bestDay } : { assignedTo });
}

export function chooseDate(w: Wizard, date: string): void {
  if (!lockedDate(w)) w.store.set({ date, dateChosenOn: getBusinessToday() });
}

export function toggleManualTime(w: Wizard): void {
  const { manualTimeEnabled: wasOn, manualTimeText: typed, selectedSlot } = w.store.get();
  const manualTimeText = wasOn || typed ? typed : (minutesToClock(selectedSlot?.start_min) ?? '12:00');
  editUnlessLocked(w, { manualTimeEnabled: !wasOn, manualTimeText, stepMessage: null });
}

export function goToSeasonFinish(w: Wizard): void {
  const stepMessage = manualTimeError(w);
  if (stepMessage) return w.store.set({ stepMessage });
  const { date, finish } = w.store.get();
  if (!finish || finish < date) w.store.set({ finish: defaultSeasonFinish(date) });
  goTo(w, 'seasonEnd');
}

export function goBackFromDelivery(w: Wizard): void {
  if (w.props.seasonalMode) w.store.set({ quoteStage: null, step: 'review' });
  else if (w.store.get().isSeasonalQuote) w.store.set({ quoteStage: null, step: 'service' });
  else w.store.set({ quoteStage: 'visit_choice' });
}
