import { logger } from '@/core/logging/logger';
import { pause } from '@/core/net';
import { getChange, processChange } from '../frequencyData';
import type { FrequencyChange } from '../types';
import { failureText, isNetworkError } from './failures';
import type { FlowStore } from './store';

const AFTER_FAILURE_MS = 5000;
const WHILE_BUSY_MS = 1500;
const NOTICE_READS = 5;

export async function refreshChange(store: FlowStore, changeId: string): Promise<FrequencyChange> {
  const change = await getChange(changeId);
  if (store.marks.isOpen) store.set({ change, detail: change });
  return change;
}

export async function openChange(store: FlowStore, changeId: string): Promise<void> {
  const change = await refreshChange(store, changeId);
  if (!store.marks.isOpen) return;
  store.set({ step: 'progress' });
  if (change.status === 'running') void followChange(store, changeId);
}

export function stopFollowing({ marks }: FlowStore): void {
  marks.loop += 1;
}

/**
 * Calls `processChange` again and again until the change ends or pauses, the sheet closes, or another loop takes over.
 * Never throws.
 */
export async function followChange(store: FlowStore, changeId: string): Promise<void> {
  const { marks } = store;
  stopFollowing(store);
  const { loop } = marks;
  const isCurrent = () => marks.isOpen && marks.loop === loop;
  // After a failure of the server we first read how the change stands: it may have paused itself.
  let onlyReads = false;

  while (isCurrent()) {
    let change: FrequencyChange;
    try {
      change = await (onlyReads ? getChange(changeId) : processChange(changeId));
    } catch (error) {
      if (!isCurrent()) return;
      if (isNetworkError(error)) store.set({ connectionLost: true });
      else {
        store.set({ actionError: failureText(error) });
        onlyReads = true;
      }
      await pause(AFTER_FAILURE_MS);
      continue;
    }

    store.set({ connectionLost: false, ...(!onlyReads && { actionError: null }) });
    onlyReads = false;
    if (!isCurrent()) return;
    store.set({ change });
    marks.hasChanged = true;
    if (change.status !== 'running' || !change.waiting) return showResult(store, change);
    if (change.busy) await pause(WHILE_BUSY_MS);
  }
}

async function showResult(store: FlowStore, { change_id, status, changed, not_changed }: FrequencyChange) {
  // The counts are already shown. `refreshChange` adds the reasons why some series weren't changed.
  await refreshChange(store, change_id).catch(() => {});
  logger.logEvent('frequency_change_result', { status, changed, not_changed });
  await awaitCrewNotices(store);
}

/** Waits a few seconds for the crew's notifications, which the server sends after the end of a change. Never throws. */
export async function awaitCrewNotices(store: FlowStore): Promise<void> {
  const { loop } = store.marks;
  for (let reads = 0; reads < NOTICE_READS; reads += 1) {
    const ended = store.get().change;
    if (!ended || !Object.values(ended.crew_notice).includes('waiting')) return;
    await pause(WHILE_BUSY_MS);
    if (store.marks.loop !== loop) return;
    const { crew_notice } = await getChange(ended.change_id).catch(() => ended);
    const { change } = store.get();
    // Takes over only the notices: the user may have put jobs back meanwhile.
    if (change?.change_id === ended.change_id) store.set({ change: { ...change, crew_notice } });
  }
}
