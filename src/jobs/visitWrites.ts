import { z } from 'zod';
import { getClient } from '@/core/backend/state';
import type { Json } from '@/core/database';
import { dataOf, messageOf } from '@/core/net';
import { t, type TextKey } from '@/i18n/messages';
import type { Frequency } from './frequencies';
import type { JobUpdate } from './job';
import {
  versionAfterOwnWrites,
  versionsAfterOwnWrites,
  readStoredJob,
  withClientsRepeatingJobs,
} from './writes/phoneCopy';
import type { JobChange } from './writes/types';
import { writeJobsAtOnce } from './writes/writeJob';
import { writeJobsOnline } from './writes/writeOnline';

interface DateAndFrequencyChange {
  jobId: string;
  /** The version of the visit that the user changed. */
  expectedUpdatedAt?: string | null;
  newDate: string;
  /** Null ends the series. */
  frequency: Frequency | null;
  updates?: JobUpdate;
}

interface ChangeAnswer {
  refused?: boolean;
  reason?: string | null;
  updated_at?: string | null;
}

/** Moves a visit and gives its series another rhythm from there on: both or nothing. */
export const changeJobDateAndFrequency = async (change: DateAndFrequencyChange) =>
  writeJobsOnline(
    await withClientsRepeatingJobs(change.jobId),
    () => sendDateAndFrequency(change),
    ({ ok }) => ok,
  );

async function sendDateAndFrequency(
  change: DateAndFrequencyChange,
): Promise<{ ok: true; updatedAt: string | null } | { ok: false; reason: string }> {
  const call = getClient().rpc('change_job_date_and_frequency', {
    p_job_id: change.jobId,
    p_expected_updated_at: await versionAfterOwnWrites(change.jobId, change.expectedUpdatedAt),
    p_new_date: change.newDate,
    p_frequency: change.frequency,
    p_updates: change.updates ?? {},
  });
  const answer = (await dataOf(call, 15_000)) as ChangeAnswer | null;
  if (answer?.refused !== false) return { ok: false, reason: answer?.reason ?? 'unknown' };
  return { ok: true, updatedAt: answer.updated_at ?? null };
}

const REFUSALS = new Map<string, TextKey>([
  ['booking_changed', 'phase3.bookingChanged'],
  ['not_found', 'phase3.bookingChanged'],
  ['not_open', 'phase3.bookingChanged'],
  ['lineage_changed_or_incomplete', 'phase3.bookingChanged'],
  ['has_work', 'phase3.followingUnavailable'],
  ['source_has_recorded_work', 'phase3.followingUnavailable'],
  ['future_work', 'phase3.dateAndRepeatLaterWork'],
  ['future_visit_has_recorded_work', 'phase3.dateAndRepeatLaterWork'],
  ['later_done', 'phase3.dateAndRepeatLaterVisit'],
  ['out_of_order', 'phase3.dateAndRepeatLaterVisit'],
  ['season_plan', 'phase3.changeDateAndRepeatSeparately'],
]);

export const dateAndFrequencyRefusal = (reason: string): string =>
  t(REFUSALS.get(reason) ?? 'phase3.dateAndRepeatFailed');

interface CrewChoice {
  assignedTo?: string | null;
  helperId?: string | null;
  /** The helper was loaded, or chosen now. */
  helperKnown: boolean;
}

/** The columns for a visit's crew: no helper without a lead, and nobody as both. */
export function jobCrewUpdate({ assignedTo, helperId, helperKnown }: CrewChoice): {
  assigned_to: string | null;
  helper_id?: string | null;
} {
  if (!assignedTo) return { assigned_to: null, helper_id: null };
  if (!helperKnown) return { assigned_to: assignedTo };
  return { assigned_to: assignedTo, helper_id: helperId && helperId !== assignedTo ? helperId : null };
}

/** The backend leaves out jobs that aren't pending any more. Returns the ids of the jobs whose change was queued. */
export const completeJobs = (changes: JobChange[], ms?: number): Promise<string[]> =>
  writeJobsAtOnce(
    changes,
    async (sendable, { client, ask }) => {
      const versions = await versionsAfterOwnWrites(sendable);
      return ask(
        client.rpc('set_jobs_completed', {
          p_job_ids: sendable.map(({ id }) => id),
          p_completed_ats: sendable.flatMap(({ patch }) => patch.completed_at ?? []),
          // Without a known version, the job is completed as it is now.
          p_versions: versions.map((version) => version ?? 'infinity'),
        }),
      );
    },
    ms,
  );

const completion = z.looseObject({
  success: z.literal(true),
  visits_completed: z.number(),
  total_visits: z.number(),
  delinquent_invoices: z.number().optional(),
});

/**
 * Completes a visit of a season, and counts it there. Throws the server's code for a refusal, such as "not_seasonal".
 */
export async function completeSeasonalVisit(
  jobId: string,
  businessId: string | null,
  completedAt: string,
): Promise<z.infer<typeof completion>> {
  if (!businessId) throw new Error('seasonal_business_unavailable');
  const seen = readStoredJob(jobId);
  const answer = await writeJobsOnline([jobId], async () => {
    const args = {
      p_job_id: jobId,
      p_user_id: businessId,
      p_completed_at: completedAt,
      p_version: await versionAfterOwnWrites(jobId, (await seen)?.updated_at),
    };
    return dataOf(getClient().rpc('complete_seasonal_visit', args), 8_000);
  });
  const { success, data } = completion.safeParse(answer);
  if (success) return data;
  const { error } = (answer ?? {}) as { error?: Json };
  throw new Error(typeof error === 'string' ? error : 'seasonal_completion_invalid');
}

const NO_RIGHT = /crew_job_action_not_allowed|Access denied/i;
const NOT_NOW =
  /visit_not_completable|plan_not_active|job_not_found|not_seasonal|seasonal_completion_invalid/i;

export function seasonalCompletionFailureCopy(failure: unknown): string {
  const message = messageOf(failure);
  if (NO_RIGHT.test(message)) return t('common.dbErrNoPermission');
  return t(NOT_NOW.test(message) ? 'seasonals.completeNotAllowed' : 'seasonals.completeOnlineRequired');
}
