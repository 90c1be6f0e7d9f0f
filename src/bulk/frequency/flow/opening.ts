import { toast } from '@/core/dialogs';
import { logger, VIEW } from '@/core/logging/logger';
import { t } from '@/i18n/messages';
import { isOnline } from '@/jobs/writes/turns';
import { sendWaitingTaps } from '@/jobs/writes/writeOnline';
import { loadBook } from '../frequencyData';
import { isDrafting, readDraft, keepDraft } from './draft';
import { isNetworkError } from './failures';
import { openChange, stopFollowing } from './progress';
import { whenStartEnded } from './start';
import { acknowledge } from './steering';
import type { FlowStore } from './store';

export interface FlowHost {
  onClose: () => void;
  /** Called before `onClose` if the jobs should be loaded again. */
  onSuccess: () => void;
}

/** Call when the sheet opens. Returns the function to call when it closes. */
export function open(store: FlowStore): () => void {
  store.marks.isOpen = true;
  logger.view(VIEW.changeFrequency);
  void reload(store);
  return () => {
    store.marks.isOpen = false;
    stopFollowing(store);
    logger.viewEnd(VIEW.changeFrequency);
  };
}

/** Loads the series, then shows an open or unreviewed change, or else the draft. */
export async function reload(store: FlowStore): Promise<void> {
  store.set({ loading: true, loadError: null, actionError: null });
  try {
    if (!(await isOnline())) return store.set({ loadError: 'offline' });
    await whenStartEnded();
    // Sends offline changes first, so that the loaded series include them.
    await sendWaitingTaps(() => true);
    const book = await loadBook();
    if (!store.marks.isOpen) return;
    store.set({ book });
    const changeId = book.open_change_id ?? book.review_change_id;
    if (changeId) await openChange(store, changeId);
    else store.set({ ...(await readDraft(book)), ownsDraft: true });
  } catch (error) {
    store.set({ loadError: isNetworkError(error) ? 'offline' : 'failed' });
  } finally {
    if (store.marks.isOpen) store.set({ loading: false });
  }
}

/** A double tap may call this twice; the second call does nothing. */
export function close(store: FlowStore, host: FlowHost): void {
  const { marks } = store;
  if (marks.hasClosed) return;
  marks.hasClosed = true;

  const values = store.get();
  void keepDraft(values);
  if (isDrafting(values) && values.selected.size && !marks.mayHaveStarted) {
    toast(t('changeFrequency.draftSaved'));
  }
  if (values.change?.status === 'finished') acknowledge(values.change);
  if (marks.hasChanged) host.onSuccess();
  host.onClose();
}
