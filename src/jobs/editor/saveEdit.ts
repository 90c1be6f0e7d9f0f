import { resolveBusinessTz } from '@/core/businessDay';
import { requiredJobLength } from '../fields/lengths';
import { confirmNoPrice } from '../fields/confirmNoPrice';
import { saveClientNotes } from '@/clients/saving/notes';
import { humanizeDbError } from '@/core/dbErrors';
import { getCachedBusinessId } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { isNetReachable } from '@/core/net';
import { t } from '@/i18n/messages';
import { sumLines } from '@/invoicing/lines/lineItems';
import { network } from '@/platform/network';
import { checkLockTime, storedManualJobTime } from '@/scheduling/locks/manualTime';
import { billingSeasonForJob } from '../series/billingSeason';
import { askMoveScope, promptRecurringDateScope } from '../series/moveScope';
import { clientIdOf, type Editing, frequencyOf, canEditDayAndPlace, locksOf, toJob } from './edit';
import { queueForSeries, renewSeries, tellLeads } from './followUp';
import { type Changes, changesIn, visitUpdate } from './visitUpdate';
import { fetchNextSortOrder, type Problems, EditRefused, type Save, writeVisit } from './writeVisit';

interface Steps {
  /** Called right before the first write. */
  onWriting: () => void;
  onClientNoteSaved: (note: string) => void;
  /** Called when the job was saved, but its later visits couldn't be updated. */
  onPartlySaved: () => void;
}

/** Saves what the user has changed of a job. "left": the user cancelled at a question, and the job wasn't written. */
export async function saveEdit(editing: Editing, steps: Steps): Promise<'saved' | 'left' | Problems> {
  const changes = changesIn(editing);
  try {
    await check(editing, changes);
    const scope = await ask(editing, changes);
    if (!scope) return 'left';
    steps.onWriting();
    const businessId = getCachedBusinessId();
    if (!businessId) throw new Error('No user');
    const isForAll = scope === 'all_following';
    if ((await saveClientNote(editing, steps)) === 'left') return 'left';

    const update = visitUpdate(editing, changes, isForAll);
    const day = editing.edit.date;
    if (day && (changes.date || changes.assignee))
      update.sort_order = await fetchNextSortOrder(day, businessId);
    const save: Save = { editing, changes, update, isForAll, businessId };
    const written = await writeVisit(save);
    // The crew is told even if the later visits can't be updated.
    if (written === 'saved') tellLeads(save);
    await (written === 'saved' ? renewSeries : queueForSeries)(save).catch((failure) => {
      steps.onPartlySaved();
      throw failure;
    });
  } catch (failure) {
    if (failure instanceof EditRefused) return failure.problems;
    return { banner: humanizeDbError(failure, t('jobCard.couldNotSaveJob')) };
  }
  logger.logEvent('job_edited', { jobId: editing.job.id });
  return 'saved';
}

async function check(editing: Editing, changes: Changes): Promise<void> {
  const { job, edit, isBusinessSide } = editing;
  if (!locksOf(job).isLocked && requiredJobLength(edit.length) === null) {
    throw new EditRefused(t('phase4.lengthRequired'));
  }
  if (!isBusinessSide && !edit.reason.trim())
    throw new EditRefused({ reason: t('jobCard.editReasonRequired') });
  if (canEditDayAndPlace(editing) && edit.isTimeFixed) {
    if (!storedManualJobTime(edit.fixedTime.trim())) {
      throw new EditRefused({ fixedTime: t('jobCard.invalidFixedTime') });
    }
    // On another day, a change of the clocks may skip or repeat this time.
    if (changes.fixedTime || changes.date) {
      const { error } = checkLockTime(edit.fixedTime, edit.date, resolveBusinessTz());
      if (error) throw new EditRefused({ fixedTime: error });
    }
  }
  if (job.seasonal_plan_id && changes.frequency && (await billingSeasonForJob(job))) {
    throw new EditRefused(t('seasonals.editCadenceInSeason'));
  }
}

/** Asks which visits get the new day or time. Returns null if the user cancelled. */
async function ask(
  { job, edit, isBusinessSide }: Editing,
  changes: Changes,
): Promise<'this_one' | 'all_following' | null> {
  if (isBusinessSide && !locksOf(job).isPricingLocked && sumLines(edit.lines) === 0) {
    if (!(await confirmNoPrice())) return null;
  }
  if (changes.date && changes.frequency && !isNetReachable(await network.read())) {
    throw new EditRefused(t('phase3.changeDateAndRepeatOnline'));
  }
  const isSeasonal = !!job.seasonal_plan_id;
  const movesSeries = changes.date || (changes.fixedTime && !isSeasonal);
  if (!frequencyOf(job) || changes.frequency || !movesSeries) return 'this_one';
  const scope = await (changes.date ? askMoveScope(toJob(job)) : promptRecurringDateScope());
  return scope === 'cancel' ? null : scope;
}

async function saveClientNote({ job, edit, isBusinessSide, savedClientNote }: Editing, steps: Steps) {
  const clientId = clientIdOf(job);
  const note = edit.clientNote?.trim() ?? '';
  if (!isBusinessSide || !clientId || savedClientNote === null || note === savedClientNote.trim()) return;
  try {
    const saved = await saveClientNotes(clientId, note, savedClientNote);
    if (!saved) return 'left';
    steps.onClientNoteSaved(saved.notes);
  } catch (failure) {
    const usual = t('jobCard.everyVisitSaveFailed');
    const words = humanizeDbError(failure, usual);
    throw new EditRefused(words === (failure as Error).message ? usual : words);
  }
}
