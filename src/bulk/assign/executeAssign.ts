import { humanizeDbError } from '@/core/dbErrors';
import { t, type TextKey } from '@/i18n/messages';
import { versionAfterOwnWrites } from '@/jobs/writes/phoneCopy';
import { NotSentError, sendWaitingTaps } from '@/jobs/writes/writeOnline';
import { probeCrew, readCurrent, updateCrew } from './assignData';
import { changesMainWorker, crewOfJob, isOnSite, isHelperLocked, reversed, sameCrew } from './jobCrew';
import type { AssignChange, AssignOutcome, AssignRecord, AssignUndoResult, CrewWriteResult } from './types';

interface CrewWrite {
  record: AssignRecord;
  /** The job's `updated_at` as the user saw it. If missing, the version isn't checked. */
  seen?: string | null;
}

/** Never throws: every failure is in the outcome. */
export const executeAssign = (changes: readonly AssignChange[], businessId: string): Promise<AssignOutcome> =>
  writeInOrder(
    businessId,
    changes.map(({ job, from, to }) => ({
      record: { id: job.id, name: job.clientName, date: job.scheduled_date, from, to },
      seen: job.updated_at ?? null,
    })),
  );

export async function undoAssign(
  businessId: string,
  records: readonly AssignRecord[],
): Promise<AssignUndoResult> {
  const writes = records.map((record) => ({ record: reversed(record) }));
  const { changed, left } = await writeInOrder(businessId, writes);
  return { restored: changed.map(reversed), left };
}

/** Skips a refused job. Stops at an error, so that the later jobs are known to be unchanged. */
async function writeInOrder(businessId: string, writes: CrewWrite[]): Promise<AssignOutcome> {
  const outcome: AssignOutcome = { changed: [], left: [], stopped: false, unknown: 0 };
  for (const write of writes) {
    const { record } = write;
    const leave = (reason: string) => outcome.left.push({ id: record.id, name: record.name, reason });
    if (outcome.stopped) {
      leave(t('assignJobs.notTried'));
      continue;
    }
    try {
      const result = await guardedCrewWrite(businessId, write);
      if (result.ok) outcome.changed.push(record);
      else leave(result.reason);
    } catch (error) {
      outcome.stopped = true;
      // The job may have been changed: perhaps only the backend's response was lost.
      const crew = await probeCrew(businessId, record.id);
      if (crew && sameCrew(crew, record.to)) outcome.changed.push(record);
      else if (crew && sameCrew(crew, record.from))
        leave(humanizeDbError(error, t('assignJobs.failedFallback')));
      else {
        outcome.unknown += 1;
        leave(t('assignJobs.unknownState'));
      }
    }
  }
  return outcome;
}

const refused = (key: TextKey): CrewWriteResult => ({ ok: false, reason: t(key) });

async function guardedCrewWrite(businessId: string, { record, seen }: CrewWrite): Promise<CrewWriteResult> {
  if (!(await sendWaitingTaps([record.id]))) throw new NotSentError();
  const row = await readCurrent(businessId, record.id);
  const isOpenThatDay = row?.status === 'pending' && !row.archived && row.scheduled_date === record.date;
  if (!isOpenThatDay || !sameCrew(crewOfJob(row), record.from)) return refused('assignJobs.changedElsewhere');
  if (seen !== undefined && (await versionAfterOwnWrites(record.id, seen)) !== row.updated_at) {
    return refused('assignJobs.updatedSince');
  }
  if (changesMainWorker(record) && isOnSite(row)) return refused('assignJobs.reasonOnSite');
  if (!changesMainWorker(record) && isHelperLocked(row)) return refused('assignJobs.reasonPaid');
  const isWritten = await updateCrew(businessId, record, row.updated_at);
  return isWritten ? { ok: true } : refused('assignJobs.updatedSince');
}
