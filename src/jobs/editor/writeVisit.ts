import { longToast, toast } from '@/core/dialogs';
import { getClient } from '@/core/backend/state';
import { DataError, dataOf } from '@/core/net';
import { hasPatchValues } from '@/core/offline/compare';
import { isAuthError, withAuthRetry } from '@/core/session';
import { t } from '@/i18n/messages';
import { UNCHECKED_APPEND_SORT_ORDER } from '@/scheduling/runOrder';
import { billingSeasonForJob } from '../series/billingSeason';
import { normalizeFrequency } from '../frequencies';
import { type JobUpdate } from '../job';
import { moveJob } from '../series/moveJob';
import { hasInvoiceOrPayment } from '../series/moveScope';
import type { ReanchorIntent } from '../types';
import { changeJobDateAndFrequency, dateAndFrequencyRefusal } from '../visitWrites';
import { isOnline } from '../writes/turns';
import type { JobChange } from '../writes/types';
import type { AddConditions } from '../writes/writeData';
import { writeEdit } from '../writes/writeEdit';
import { queueJobChange } from '../writes/writeJob';
import { clientIdOf, type Editing, toJob } from './edit';
import { changedLines, type Changes, changesIn, needsOpenJob, visitUpdate } from './visitUpdate';

// `withAuthRetry` wraps single steps here, so that only a failed one is repeated.

/** Why an edit wasn't fully saved, by the place in the form that shows the message. */
export interface Problems {
  banner?: string;
  fixedTime?: string;
  reason?: string;
}

/**
 * A refusal with texts for the user. Don't pass them to `humanizeDbError`, which could mistake them for network errors.
 */
export class EditRefused extends Error {
  readonly problems: Problems;

  constructor(problems: Problems | string) {
    super('The edit was refused');
    this.problems = typeof problems === 'string' ? { banner: problems } : problems;
  }
}

export interface Save {
  editing: Editing;
  changes: Changes;
  update: JobUpdate;
  /** Whether the user applies the changes to all following visits. */
  isForAll: boolean;
  businessId: string;
}

/** "queued": kept on the phone, to be sent later. */
type Written = 'saved' | 'queued';

export async function writeVisit(save: Save): Promise<Written> {
  const { changes, isForAll } = save;
  if (!changes.date) return writeOrKeep(save, save.update);
  try {
    return await (changes.frequency ? moveInNewRhythm(save) : move(save));
  } catch (failure) {
    // The first attempt may have moved the visit, so that the second was refused.
    const isWhole = !isForAll || (await checkSeasonMove(save));
    if (isWhole && (await checkWritten(save))) return 'saved';
    throw failure;
  }
}

/**
 * Whether this moves the visit and the later ones of a season that is still billed. The server then moves either all of
 * them or none.
 */
const checkSeasonMove = async ({ editing, isForAll }: Save): Promise<boolean> =>
  isForAll && !!(await billingSeasonForJob(editing.job));

async function checkWritten({ editing, update }: Save): Promise<boolean> {
  // The server stores templates in another form.
  const { sort_order: _place, recurring_items: _template, ...asked } = update;
  const read = getClient().from('jobs').select('*').eq('id', editing.job.id).single();
  return dataOf(read).then(
    (row) => hasPatchValues(row, asked),
    () => false,
  );
}

async function moveInNewRhythm({ editing: { job, edit }, update }: Save): Promise<Written> {
  const answer = await withAuthRetry(() =>
    changeJobDateAndFrequency({
      jobId: job.id,
      expectedUpdatedAt: job.updated_at,
      newDate: edit.date,
      frequency: normalizeFrequency(edit.frequency),
      updates: update,
    }),
  );
  if (!answer.ok) throw new EditRefused(dateAndFrequencyRefusal(answer.reason));
  return 'saved';
}

async function move(save: Save): Promise<Written> {
  const { editing, update, isForAll, businessId } = save;
  const { job, edit } = editing;
  const scope = isForAll ? 'all_following' : 'this_one';
  let moved;
  try {
    moved = await withAuthRetry(() =>
      moveJob({
        job: toJob(job),
        toDate: edit.date,
        updates: update,
        lines: changedLines(editing),
        scope,
        businessId,
      }),
    );
  } catch (failure) {
    // If the backend refuses the session, and the session can't be renewed now, the move is queued.
    if (!isAuthError(failure) || (await checkSeasonMove(save))) throw failure;
    const change = changeOf(save, update);
    await queueJobChange(change);
    tellKept(!!change.reanchor);
    return 'queued';
  }
  if (!moved.dateSaved) throw new EditRefused(moved.refusedReason || t('phase3.bookingChanged'));
  if (isForAll && !moved.seriesReanchored && !moved.seriesQueued)
    longToast(t('quickAdd.futureVisitsUnchanged'));

  // `moveJob` writes only the day and the times of a billed visit. The other changes follow here.
  const { scheduled_date: _day, sort_order: _place, ...others } = update;
  const isIncomplete = hasInvoiceOrPayment(toJob(job)) && Object.keys(others).length > 0;
  if (moved.queuedOffline) {
    // If only this visit moves, but its series has a new end, a second change is queued to update the series.
    const changesSeries = needsRebuild(save);
    if (isIncomplete || (changesSeries && !isForAll)) await queueJobChange(changeOf(save, others));
    tellKept(changesSeries);
    return 'queued';
  }
  return isIncomplete ? writeOrKeep(save, others) : 'saved';
}

/** The change updates the later visits only if it is queued. After an online save, `renewSeries` does that. */
const changeOf = (save: Save, patch: JobUpdate): JobChange => ({
  id: save.editing.job.id,
  patch,
  known: save.editing.job.updated_at,
  reanchor: needsRebuild(save) ? seriesIntent(save) : undefined,
});

/** Queues a visit's waiting change once more, now also for the later visits. They don't get its note or its day. */
export async function queueForAll(save: Save): Promise<void> {
  const { notes: _note, ...update } = save.update;
  await queueJobChange({ ...changeOf(save, update), reanchor: renewalIntent({ ...save, update }) });
  tellKept(false);
}

/** Somebody may have finished the job since it was opened. */
const whileAllowed =
  (columns: JobUpdate): AddConditions =>
  (update) =>
    needsOpenJob(columns)
      ? update.notIn('status', ['completed', 'skipped']).neq('payment_status', 'paid')
      : update;

async function writeOrKeep(save: Save, columns: JobUpdate): Promise<Written> {
  if (!Object.keys(columns).length) return 'saved';
  const change = changeOf(save, columns);
  const { written, patch } = await writeEdit(save.editing.job, change, { onlyIf: whileAllowed(columns) });
  if (written === 'left') throw new EditRefused({});
  if (written === 'refused') throw new EditRefused(t('phase3.bookingChanged'));
  if ('price' in columns && !('price' in patch)) leaveWork(save);
  if (written === 'sent') return 'saved';
  tellKept(!!change.reanchor);
  return 'queued';
}

/** The user has chosen the line items that somebody else saved. So the later visits don't get the user's own either. */
function leaveWork(save: Save): void {
  const { edit, opened } = save.editing;
  save.editing = { ...save.editing, edit: { ...edit, lines: opened.lines } };
  save.changes = changesIn(save.editing);
  save.update = visitUpdate(save.editing, save.changes, save.isForAll);
}

const tellKept = (hasSeries: boolean): void =>
  toast(t(hasSeries ? 'alerts.savedOfflineSeries' : 'alerts.savedOfflineSync'));

/** Whether the later visits are updated without another question. */
export const needsRebuild = ({ changes, isForAll }: Save): boolean =>
  changes.frequency || changes.end || isForAll;

/** What the later visits take over from this one. */
export function seriesIntent({ editing, changes, update, isForAll, businessId }: Save): ReanchorIntent {
  const { job, opened, edit } = editing;
  const newDate = edit.date || job.scheduled_date || '';
  // Lead and helper are written together, even if the user has changed only one of them. The unchanged one isn't
  // copied to the later visits, as that member may be a stand-in for this visit. But if the lead is removed, the later
  // visits lose their helper too.
  const helperStays = !!edit.assignedTo && update.helper_id === opened.helperId;
  const staying = changes.assignee ? helperStays && 'helper_id' : 'assigned_to';
  return {
    businessId,
    jobId: job.id,
    clientId: clientIdOf(job) ?? '',
    serviceType: update.service_type || edit.serviceName || job.service_type || '',
    price: update.price ?? job.price ?? 0,
    durationMinutes: update.duration_minutes ?? job.duration_minutes ?? 0,
    frequency: edit.frequency,
    newDate,
    originalDate: job.scheduled_date || newDate,
    keepsRhythm: !changes.frequency && !(changes.date && isForAll),
    inheritTemplate: !changes.template,
    // Empty if only the end has changed: the server always copies that.
    changed:
      changes.frequency || isForAll
        ? [...Object.keys(update), ...(changes.template ? ['recurring_items'] : [])].filter(
            (column) => column !== staying,
          )
        : [],
    lines: changedLines(editing),
    expectedFixedStartTime: (update.fixed_start_time !== undefined ? update : job).fixed_start_time,
  };
}

/** What the later visits take over from this one if they keep their days. */
export function renewalIntent(save: Save): ReanchorIntent {
  const intent = seriesIntent({ ...save, isForAll: true });
  // If the visit has moved, its new `sort_order` is for its new day alone. Only a new worker gives the later visits
  // another place in the run.
  const isCopied = (column: string) => column !== 'sort_order' || save.changes.assignee;
  return { ...intent, keepsRhythm: true, changed: intent.changed?.filter(isCopied) };
}

/** The `sort_order` that puts a job last in the day's run. */
export async function fetchNextSortOrder(day: string, businessId: string): Promise<number> {
  // Without a network, a request with an expired session would wait until the renewal gives up.
  if (!(await isOnline())) return UNCHECKED_APPEND_SORT_ORDER;
  const readLast = () =>
    dataOf(
      getClient()
        .from('jobs')
        .select('sort_order')
        .eq('user_id', businessId)
        .eq('scheduled_date', day)
        .eq('archived', false)
        .neq('status', 'washed_out')
        .order('sort_order', { ascending: false, nullsFirst: false })
        .limit(1),
    );
  try {
    const [last] = await withAuthRetry(readLast);
    return (last?.sort_order ?? 0) + 1;
  } catch (failure) {
    if (!(failure instanceof DataError)) throw failure;
    return UNCHECKED_APPEND_SORT_ORDER;
  }
}
