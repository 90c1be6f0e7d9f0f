import { confirmDialog } from '@/core/dialogs';
import { logger } from '@/core/logging/logger';
import { t } from '@/i18n/messages';
import {
  acknowledgeChange,
  finishChange,
  getChange,
  loadBook,
  pauseChange,
  putBack,
  resumeChange,
} from '../frequencyData';
import { mostCommon } from '../intervals';
import type { FrequencyChange, FrequencyChangeBook, FrequencyChangeItem } from '../types';
import { runAction } from './failures';
import { awaitCrewNotices, followChange, refreshChange, stopFollowing } from './progress';
import { headIds, isSelectable, withTarget } from './selection';
import type { FlowStore } from './store';

const MAX_PUT_BACK_CALLS = 40;

/** If this fails, the next opening shows the result once more. */
export const acknowledge = ({ change_id }: FrequencyChange): void =>
  void acknowledgeChange(change_id).catch(() => {});

export const notPutBackItemsOf = (detail: FrequencyChange | null): FrequencyChangeItem[] =>
  (detail?.items ?? []).filter((item) => item.status === 'changed' && item.put_back_refused);

/**
 * Finds the series of these items, and returns the ids of their next visits ("heads"). The head changes with each
 * visit, so a series is recognised by its first visit ("root").
 */
function headsOf(
  book: FrequencyChangeBook,
  items: FrequencyChangeItem[],
  isContinuing: boolean,
): Set<string> {
  const roots = new Set(items.map((item) => item.root_job_id ?? item.head_job_id));
  const series = book.candidates.filter(
    (one) => isSelectable(one, isContinuing) && roots.has(one.root_job_id ?? one.head_job_id),
  );
  return new Set(headIds(series));
}

async function steer(store: FlowStore, action: (change: FrequencyChange) => Promise<void>): Promise<void> {
  const { change } = store.get();
  if (change) await runAction(store, () => action(change));
}

export const pause = (store: FlowStore) =>
  steer(store, async ({ change_id }) => {
    const change = await pauseChange(change_id);
    store.set({ change });
    if (change.status === 'running') return; // still pausing: the loop shows when it has paused
    stopFollowing(store);
    await refreshChange(store, change_id);
  });

/** Plans the waiting series again from the current bookings, for the user to check. */
export const continueRest = (store: FlowStore) =>
  steer(store, async ({ change_id }) => {
    const [book, detail] = await Promise.all([loadBook(), getChange(change_id)]);
    const waiting = (detail.items ?? []).filter((item) => item.status === 'waiting');
    const selected = headsOf(book, waiting, true);
    if (!selected.size) {
      store.set({ book, change: await resumeChange(change_id, null) });
      return void followChange(store, change_id);
    }
    store.set({
      ...withTarget(store.get(), detail.target_frequency, detail.date_rule),
      book,
      selected,
      chips: new Set(),
      continuing: change_id,
      overAck: false,
      nthAck: false,
      step: 'check',
    });
  });

export const finishHere = (store: FlowStore) =>
  steer(store, async ({ change_id }) => {
    store.set({ change: await finishChange(change_id) });
    await refreshChange(store, change_id);
    void awaitCrewNotices(store);
  });

export async function putBackAll(store: FlowStore): Promise<void> {
  if (!store.get().change) return;
  const isSure = await confirmDialog({
    title: t('changeFrequency.putBackTitle'),
    message: t('changeFrequency.putBackBody'),
    confirmText: t('changeFrequency.putBack'),
    cancelText: t('common.cancel'),
  });
  if (!isSure) return;

  await steer(store, async (before) => {
    // Set first: jobs change even if this fails half way, or the sheet is closed.
    store.marks.hasChanged = true;
    let change = before;
    for (let calls = 0; calls < MAX_PUT_BACK_CALLS; calls += 1) {
      change = await putBack(before.change_id);
      store.set({ change });
      if (!change.left_to_try) break;
    }
    const done = change.put_back - before.put_back;
    store.set({ putBackNote: { done } });
    await refreshChange(store, before.change_id);
    logger.logEvent('frequency_change_put_back', { done });
  });
}

/** Prepares a new change to the old frequency, for series that could not be put back. */
export async function changeKeptBack(store: FlowStore): Promise<void> {
  const kept = notPutBackItemsOf(store.get().detail);
  if (!kept.length) return;

  await steer(store, async (change) => {
    acknowledge(change);
    const book = await loadBook();
    const selected = headsOf(book, kept, false);
    store.set({
      book,
      change: null,
      detail: null,
      putBackNote: null,
      selected,
      chips: new Set(),
      chosen: {},
      target: mostCommon(kept.flatMap((item) => item.old_frequency ?? [])) ?? null,
      rule: 'fit',
      ownsDraft: true,
      step: selected.size ? 'frequency' : 'which',
    });
  });
}
