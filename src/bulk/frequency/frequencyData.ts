import { getClient } from '@/core/backend/state';
import { dataOf, generateLocalUuid } from '@/core/net';
import type { PostgrestSingleResponse } from '@supabase/supabase-js';
import type {
  DateRule,
  FrequencyChange,
  FrequencyChangeBook,
  FrequencyChangePlan,
  FrequencyChangeStart,
  FrequencyChangeSubmitItem,
} from './types';

const SHORT_MS = 12_000;
const LONG_MS = 15_000;
const BOOK_MS = 20_000;

/** The database's types know these answers only as JSON. */
const answerOf = async <T = FrequencyChange>(
  call: PromiseLike<PostgrestSingleResponse<unknown>>,
  ms: number,
) => (await dataOf(call, ms)) as T;

/** An id for `startChange`. If the server's response is lost, the call can be repeated with the same id. */
export const newRequestId = generateLocalUuid;

export const submitItems = (plan: FrequencyChangePlan): FrequencyChangeSubmitItem[] =>
  plan.items.map(({ candidate, plannedDate }) => ({
    root_job_id: candidate.root_job_id,
    head_job_id: candidate.head_job_id,
    planned_date: plannedDate,
    fingerprint: candidate.fingerprint,
  }));

export const loadBook = () =>
  answerOf<FrequencyChangeBook>(getClient().rpc('frequency_change_candidates'), BOOK_MS);

export const startChange = (
  requestId: string,
  target: string,
  rule: DateRule,
  items: FrequencyChangeSubmitItem[],
) =>
  answerOf<FrequencyChangeStart>(
    getClient().rpc('start_frequency_change', {
      p_request_id: requestId,
      p_target: target,
      p_rule: rule,
      p_items: items,
    }),
    LONG_MS,
  );

/** Changes a few of the waiting series. */
export const processChange = (id: string) =>
  answerOf(getClient().rpc('process_frequency_change', { p_change_id: id }), LONG_MS);

export const getChange = (id: string) =>
  answerOf<Required<FrequencyChange>>(getClient().rpc('get_frequency_change', { p_change_id: id }), SHORT_MS);

export const pauseChange = (id: string) =>
  answerOf(getClient().rpc('pause_frequency_change', { p_change_id: id }), LONG_MS);

/** Waiting series that `items` leaves out aren't changed. With null, the planned dates stay. */
export const resumeChange = (id: string, items: FrequencyChangeSubmitItem[] | null) =>
  answerOf(getClient().rpc('resume_frequency_change', { p_change_id: id, p_items: items }), LONG_MS);

export const finishChange = (id: string) =>
  answerOf(getClient().rpc('finish_frequency_change', { p_change_id: id }), SHORT_MS);

/** Puts some of the changed series back. Call it again until none is `left_to_try`. */
export const putBack = (id: string) =>
  answerOf(getClient().rpc('put_back_frequency_change', { p_change_id: id, p_item_ids: null }), LONG_MS);

export async function acknowledgeChange(id: string): Promise<void> {
  await dataOf(getClient().rpc('acknowledge_frequency_change', { p_change_id: id }), SHORT_MS);
}
