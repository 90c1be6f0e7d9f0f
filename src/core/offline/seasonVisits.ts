import type { Row, Update } from '@/core/database';
import { fieldsOf } from '@/core/json';
import type { QueuedAction } from './queue';
import { readJob, type Sender, type Sent } from './sender';

export async function completeSeasonalVisit(action: QueuedAction, sender: Sender): Promise<Sent> {
  const { entityId, payload, baseUpdatedAt, startedAt } = action;
  const answer = await sender.ask(
    sender.client.rpc('complete_seasonal_visit', {
      p_job_id: entityId,
      p_user_id: sender.businessId,
      p_completed_at: payload.completed_at as string,
      p_version: baseUpdatedAt,
      p_started_at: startedAt,
    }),
  );
  if (fieldsOf(answer).success !== true) return { result: 'conflict' };
  return readSaved(entityId, sender);
}

const SET_BY_SEASON = [
  'scheduled_date',
  'frequency',
  'end_after_visits',
  'end_on_date',
  'visit_number',
  'status',
];

/** The backend also moves the season's later visits. Changes of the columns in `SET_BY_SEASON` aren't sent. */
export async function moveSeasonVisit(
  { entityId, reanchor }: QueuedAction,
  patch: Update<'jobs'>,
  row: Row<'jobs'>,
  sender: Sender,
): Promise<Sent> {
  const updates = Object.entries(patch).filter(([column]) => !SET_BY_SEASON.includes(column));
  const answer = await sender.ask(
    sender.client.rpc('move_billing_season_visit', {
      p_job_id: entityId,
      p_from_date: row.scheduled_date,
      p_new_date: reanchor!.newDate,
      p_expected_updated_at: row.updated_at,
      p_updates: Object.fromEntries(updates),
    }),
  );
  return fieldsOf(answer).refused === false ? readSaved(entityId, sender) : { result: 'conflict' };
}

/** Returns the row that was just saved. If reading it fails, the change is sent again, which does no harm. */
async function readSaved(id: string, sender: Sender): Promise<Sent> {
  const row = await readJob(sender, 'id', id);
  return row ? { result: 'saved', row } : { result: 'over', row };
}
