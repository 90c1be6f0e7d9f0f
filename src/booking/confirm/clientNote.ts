import { saveClientNotes } from '@/clients/saving/notes';
import { humanizeDbError } from '@/core/dbErrors';
import { isOwnerOrOffice } from '@/core/identity';
import { t } from '@/i18n/messages';
import { showsNotesFields } from '../derived';
import type { Wizard } from '../types';
import type { Booking } from './booking';
import type { Verdict } from './stage';

/** Saves the client's note for all visits. If that fails, nothing is booked. */
export async function saveClientNote(w: Wizard, { client }: Booking): Promise<Verdict> {
  const { clientNote, loadedClientNote } = w.store.get();
  const note = clientNote.trim();
  const isEdited = loadedClientNote !== null && note !== loadedClientNote.trim();
  if (!isEdited || !showsNotesFields(w) || !isOwnerOrOffice()) return 'go on';
  try {
    const saved = await saveClientNotes(client.id, note, loadedClientNote);
    if (!saved) return 'stop';
    w.store.set({ clientNote: saved.notes, loadedClientNote: saved.notes });
    return 'go on';
  } catch (failure) {
    const usual = t('jobCard.everyVisitSaveFailed');
    const words = humanizeDbError(failure, usual);
    const isRaw = failure instanceof Error && words === failure.message;
    w.store.set({ stepMessage: isRaw ? usual : words });
    return 'stop';
  }
}
