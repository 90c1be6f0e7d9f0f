import { minutesOrUsual } from '../../../supabase/functions/_shared/minutesOrUsual';
import { getCachedBusinessId, getCachedUserId } from '@/core/identity';
import { t } from '@/i18n/messages';
import type { JobRow } from '@/jobs/job';
import type { WriteOutcome } from '@/jobs/writes/types';
import { writeEdit } from '@/jobs/writes/writeEdit';
import { ownedOrHelping } from '@/jobs/ownedOrHelping';

const SAVE_MS = 10_000;

/** The form's fields, as typed. */
export interface CrewEdit {
  service: string;
  minutes: string;
  note: string;
}

export const crewEditOf = ({ service_type, duration_minutes, notes }: JobRow): CrewEdit => ({
  service: service_type ?? '',
  minutes: String(minutesOrUsual(duration_minutes)),
  note: notes ?? '',
});

/** Reads at most four digits. The database would refuse a huge number, and with it all edits in the same update. */
export const minutesOf = (typed: string): number => minutesOrUsual(/^\d{1,4}/.exec(typed.trim())?.[0]);

/** Only what the member has changed: the office may have changed the rest since. */
function changedColumns(job: JobRow, { service, minutes, note }: CrewEdit) {
  const opened = crewEditOf(job);
  return {
    ...(service !== opened.service && { service_type: service }),
    ...(minutesOf(minutes) !== minutesOf(opened.minutes) && { duration_minutes: minutesOf(minutes) }),
    ...(note !== opened.note && { notes: note }),
  };
}

/**
 * Online, the member chooses a version if somebody else has changed the note too. Returns "left" if they go back to the
 * form instead.
 */
export async function saveCrewEdit(job: JobRow, edit: CrewEdit): Promise<WriteOutcome | 'left'> {
  const userId = getCachedUserId();
  if (!userId || !getCachedBusinessId()) throw new Error('No user found');
  const patch = {
    ...changedColumns(job, edit),
    edited_by: userId,
    edit_reason: t('dayClosure.editReasonCrewEdit'),
    edited_at: new Date().toISOString(),
  };
  const { written } = await writeEdit(
    job,
    { id: job.id, patch, known: job.updated_at },
    { ms: SAVE_MS, onlyIf: (update) => update.or(ownedOrHelping(userId)) },
  );
  return written;
}
