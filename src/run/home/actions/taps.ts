import { toastError } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import type { ShownChange } from '@/jobs/writes/shownChanges';
import type { WriteOutcome } from '@/jobs/writes/types';
import type { AddConditions } from '@/jobs/writes/writeData';
import { writeEdit } from '@/jobs/writes/writeEdit';
import { writeJob } from '@/jobs/writes/writeJob';
import type { Run, RunChange } from './types';

// A tap on the run shows at once, before its write is sent or queued.

export const showChanges = (store: Run['store'], changes: RunChange[]): ShownChange =>
  store.showChange(new Map(changes.filter(({ isHidden }) => !isHidden).map(({ id, patch }) => [id, patch])));

interface TapOptions {
  /** The write starts once this has settled. */
  after?: Promise<unknown>;
  onlyIf?: AddConditions;
}

const always: AddConditions = (update) => update;

/** Throws only if the queue can't store the change. */
export async function showAndWrite(
  run: Run,
  change: RunChange,
  { after, onlyIf = always }: TapOptions = {},
): Promise<WriteOutcome> {
  const shown = showChanges(run.store, [change]);
  const narrow: AddConditions = (update) => onlyIf((run.onlyIf ?? always)(update));
  try {
    const written = await writeJob(change, { after, onlyIf: narrow, keepsAnyFailure: true });
    if (written === 'refused') shown.withdraw();
    return written;
  } finally {
    shown.settle();
  }
}

export async function changeJob(run: Run, change: RunChange, options?: TapOptions): Promise<WriteOutcome> {
  const written = await showAndWrite(run, change, options);
  if (written === 'refused') tellOfRefusal(run);
  return written;
}

function tellOfRefusal(run: Run): void {
  toastError(t('phase3.bookingChanged'));
  void run.reload();
}

/**
 * `before` is the note as it was when the user began to edit. If somebody else has changed the note since, and the
 * phone is online, the user is asked which version to keep.
 */
export async function changeNote(
  run: Run,
  id: string,
  notes: string,
  before = run.store.findJob(id)?.notes,
): Promise<void> {
  const change = { id, patch: { notes } };
  const shown = showChanges(run.store, [change]);
  const options = { onlyIf: run.onlyIf, keepsAnyFailure: true };
  try {
    const { written, patch } = await writeEdit({ notes: before || null }, change, options);
    if ('notes' in patch) return;
    shown.withdraw();
    if (written === 'refused') tellOfRefusal(run);
    else void run.reload();
  } finally {
    shown.settle();
  }
}
