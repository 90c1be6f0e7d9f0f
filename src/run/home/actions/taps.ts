import { toastError } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import type { ShownChange } from '@/jobs/writes/shownChanges';
import type { Written } from '@/jobs/writes/types';
import type { Narrow } from '@/jobs/writes/writeData';
import { writeJob } from '@/jobs/writes/writeJob';
import type { Run, RunChange } from './types';

// A tap on the run shows at once, before its write is sent or queued.

export const showChanges = (store: Run['store'], changes: RunChange[]): ShownChange =>
  store.showChange(new Map(changes.filter(({ isHidden }) => !isHidden).map(({ id, patch }) => [id, patch])));

interface TapOptions {
  /** The write waits for this, however it ends. */
  after?: Promise<unknown>;
  onlyIf?: Narrow;
}

const always: Narrow = (update) => update;

/** Fails only when the queue can't take the change. */
export async function showAndWrite(
  run: Run,
  change: RunChange,
  { after, onlyIf = always }: TapOptions = {},
): Promise<Written> {
  const shown = showChanges(run.store, [change]);
  const narrow: Narrow = (update) => onlyIf((run.onlyIf ?? always)(update));
  try {
    const written = await writeJob(change, { after, onlyIf: narrow, keepsAnyFailure: true });
    if (written === 'refused') shown.withdraw();
    return written;
  } finally {
    shown.settle();
  }
}

/** `showAndWrite` that tells the user of a refusal. */
export async function changeJob(run: Run, change: RunChange, options?: TapOptions): Promise<Written> {
  const written = await showAndWrite(run, change, options);
  if (written === 'refused') {
    toastError(t('phase3.bookingChanged'));
    void run.reload();
  }
  return written;
}
