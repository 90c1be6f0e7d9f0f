import { longToast, toast } from '@/core/dialogs';
import { getClient } from '@/core/backend/state';
import { DataError, dataOf } from '@/core/net';
import { hasPatchValues } from '@/core/offline/compare';
import { isAuthError, withAuthRetry } from '@/core/session';
import { t } from '@/i18n/messages';
import { UNCHECKED_APPEND_SORT_ORDER } from '@/scheduling/runOrder';
import { billingSeasonForJob } from '@/seasonal/billingSeason';
import { normalizeFrequency } from '../frequencies';
import { type JobUpdate } from '../job';
import { moveJob } from '../series/moveJob';
import { isBilled } from '../series/moveScope';
import type { ReanchorIntent } from '../types';
import { changeJobDateAndFrequency, dateAndFrequencyRefusal } from '../visitWrites';
import { isOnline } from '../writes/turns';
import type { JobChange } from '../writes/types';
import type { AddConditions } from '../writes/writeData';
import { writeEdit } from '../writes/writeEdit';
import { queueJobChange } from '../writes/writeJob';
import { clientIdOf, type Editing, toJob } from './edit';
import { changedLines, type Changes, changesIn, needsOpenJob, visitUpdate } from './visitUpdate';

// Each request has a second try of its own with a refreshed session, so that none is made again that has
// gone through.

/** What keeps an edit from being saved, by the place where the form says it. */
export interface Problems {
  banner?: string;
  fixedTime?: string;
  reason?: string;
}

/** A reason of our own, in words: these may look like those for a missing network. */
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
  /** For all visits that follow too. */
  isForAll: boolean;
  businessId: string;
}

/** "queued": kept on the phone until there is a network. */
type Written = 'saved' | 'queued';

export async function writeVisit(save: Save): Promise<Written> {
  const { changes, isForAll } = save;
  if (!changes.date) return writeOrKeep(save, save.update);
  try {
    return await (changes.frequency ? moveInNewRhythm(save) : move(save));
  } catch (failure) {
    // An earlier try may have moved it, and then this one is refused.
    const isWhole = !isForAll || (await isSeasonMove(save));
    if (isWhole && (await isWritten(save))) return 'saved';
    throw failure;
  }
}

/** Of a season that bills the server moves the later visits along, or none. */
const isSeasonMove = async ({ editing, isForAll }: Save): Promise<boolean> =>
  isForAll && !!(await billingSeasonForJob(editing.job));

async function isWritten({ editing, update }: Save): Promise<boolean> {
  // The server keeps templates in a form of its own.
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
    // A move with a crew isn't queued for a missing network, but it is for a session that can't be renewed now.
    if (!isAuthError(failure) || (await isSeasonMove(save))) throw failure;
    const change = changeOf(save, update);
    await queueJobChange(change);
    tellKept(!!change.reanchor);
    return 'queued';
  }
  if (!moved.dateSaved) throw new EditRefused(moved.refusedReason || t('phase3.bookingChanged'));
  if (isForAll && !moved.seriesReanchored && !moved.seriesQueued)
    longToast(t('quickAdd.futureVisitsUnchanged'));

  // A move takes nothing but the day and times of a billed visit along.
  const { scheduled_date: _day, sort_order: _place, ...others } = update;
  const isIncomplete = isBilled(toJob(job)) && Object.keys(others).length > 0;
  if (moved.queuedOffline) {
    // A move for this visit alone doesn't tell its series of a new end.
    const changesSeries = needsRebuild(save);
    if (isIncomplete || (changesSeries && !isForAll)) await queueJobChange(changeOf(save, others));
    tellKept(changesSeries);
    return 'queued';
  }
  return isIncomplete ? writeOrKeep(save, others) : 'saved';
}

/** The series is only asked to follow here when the change is queued; else `renewSeries` sees to it. */
const changeOf = (save: Save, patch: JobUpdate): JobChange => ({
  id: save.editing.job.id,
  patch,
  known: save.editing.job.updated_at,
  reanchor: needsRebuild(save) ? seriesIntent(save) : undefined,
});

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

/** What the user has left as somebody else made it isn't for the later visits either. */
function leaveWork(save: Save): void {
  const { edit, opened } = save.editing;
  save.editing = { ...save.editing, edit: { ...edit, lines: opened.lines } };
  save.changes = changesIn(save.editing);
  save.update = visitUpdate(save.editing, save.changes, save.isForAll);
}

const tellKept = (hasSeries: boolean): void =>
  toast(t(hasSeries ? 'alerts.savedOfflineSeries' : 'alerts.savedOfflineSync'));

/** Whether the later visits follow without a question of their own. */
export const needsRebuild = ({ changes, isForAll }: Save): boolean =>
  changes.frequency || changes.end || isForAll;

/** How the later visits follow this one. */
export function seriesIntent({ editing, changes, update, isForAll, businessId }: Save): ReanchorIntent {
  const { job, opened, edit } = editing;
  const newDate = edit.date || job.scheduled_date || '';
  // Lead and helper are written together, but whoever stays may stand in on this visit alone. Without a lead nobody helps.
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
    // The server always gives them the series' new end.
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

/** The `sort_order` after all others of a day. */
export async function fetchLastSortOrder(day: string, businessId: string): Promise<number> {
  // A request would wait until the sign-in service gives up on renewing a session that has run out.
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
