import { toastError } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import type { ShownChange } from '@/jobs/writes/shownChanges';
import type { Written } from '@/jobs/writes/types';
import { writeJob } from '@/jobs/writes/writeJob';
import type { DayStore } from '../day/dayStore';
import type { HomeDay, RunChange } from './types';

// A tap on the run shows at once, before its write is sent or queued.

export const showChanges = (store: DayStore, changes: RunChange[]): ShownChange =>
  store.showChange(new Map(changes.filter(({ isHidden }) => !isHidden).map(({ id, patch }) => [id, patch])));

/** Fails only when the queue can't take the change. Its write waits for `after`, however that ends. */
export async function showAndWrite(
  store: DayStore,
  change: RunChange,
  after?: Promise<unknown>,
): Promise<Written> {
  const shown = showChanges(store, [change]);
  try {
    const written = await writeJob(change, { after, keepsAnyFailure: true });
    if (written === 'refused') shown.withdraw();
    return written;
  } finally {
    shown.settle();
  }
}

/** `showAndWrite` that tells the user of a refusal. */
export async function changeJob(
  home: HomeDay,
  change: RunChange,
  after?: Promise<unknown>,
): Promise<Written> {
  const written = await showAndWrite(home.store, change, after);
  if (written === 'refused') {
    toastError(t('phase3.bookingChanged'));
    void home.reload();
  }
  return written;
}
