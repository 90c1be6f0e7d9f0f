import { z } from 'zod';
import { getClient } from '@/core/backend/state';
import { getCachedBusinessId } from '@/core/identity';
import { dataOf, replyOf } from '@/core/net';
import { piecesOf } from '@/core/piecesOf';
import { readAllPages } from '@/core/readAllPages';
import { positionOf } from '@/jobs/place';
import {
  type BatchNotifyPreview,
  type BatchNotifyRequest,
  type BulkEmailAnswer,
  type BulkEmailRequest,
  RECENTLY_CONFIRMED,
} from '../../../supabase/functions/_shared/mail/wire';

const PROFILE_MS = 8000;
const QUEUE_MS = 30_000;
const PREVIEW_MS = 15_000;
const IDS_PER_READ = 100;

const jobsOf = (businessId: string) =>
  getClient()
    .from('jobs')
    .select(
      `id, client_id, scheduled_date, status, day_told_at, email_status, service_type, property_id,
       location_address, sort_order, created_at, duration_minutes, lat, lng, fixed_start_time, assigned_to,
       helper_id, started_at, completed_at, clients(lat, lng)`,
    )
    .eq('user_id', businessId)
    .not('archived', 'is', true);

/** These days' visits with their coordinates, except skipped and washed-out visits. */
export async function fetchRunVisits(businessId: string, days: readonly string[]) {
  if (!days.length) return [];
  const rows = await readAllPages(() =>
    jobsOf(businessId)
      .not('status', 'in', '(washed_out,skipped)')
      .in('scheduled_date', days)
      .order('scheduled_date')
      .order('id'),
  );
  return rows.map((visit) => ({ ...visit, ...positionOf(visit) }));
}

/** Unlike `fetchRunVisits`, includes skipped and washed-out visits. */
export async function fetchVisits(businessId: string, jobIds: readonly string[]) {
  const reads = piecesOf([...new Set(jobIds)], IDS_PER_READ).map((ids) =>
    dataOf(jobsOf(businessId).in('id', ids).order('id')),
  );
  return (await Promise.all(reads)).flat();
}

export const fetchClients = (businessId: string) =>
  readAllPages(() =>
    getClient()
      .from('clients')
      .select('id, name, address_text, email, phone, use_whatsapp')
      .eq('user_id', businessId)
      .not('archived', 'is', true)
      .order('id'),
  );

export const fetchProfile = async (businessId: string) =>
  dataOf(
    getClient()
      .from('businesses')
      .select(
        'business_name, email, message_templates, default_start_time, home_lat, home_lng, tzid, country, home_address',
      )
      .eq('id', businessId)
      .maybeSingle(),
    PROFILE_MS,
  );

const unsubscribedClients = (p_business_id: string | null) =>
  getClient().rpc('unsubscribed_clients', { p_business_id }).select('id').order('id');

/** The clients who have unsubscribed. Empty if the read fails: the server checks again. */
export async function fetchUnsubscribedIds(businessId: string): Promise<ReadonlySet<string>> {
  const clients = await readAllPages(() => unsubscribedClients(businessId)).catch(() => []);
  return new Set(clients.map(({ id }) => id));
}

export async function checkUnsubscribed(clientId: string): Promise<boolean> {
  const read = unsubscribedClients(getCachedBusinessId()).eq('id', clientId);
  return (await dataOf(read)).length > 0;
}

const Ids = z.array(z.string());
const BulkAnswer = z.object({
  success: z.literal(true),
  sent: z.int().min(0),
  repeated: Ids,
  leftOut: Ids,
  waiting: z.int().min(0),
  waitingBefore: z.int().min(0),
  goesOnAt: z.string().nullable(),
  mostADay: z.int(),
}) satisfies z.ZodType<BulkEmailAnswer>;

/** Even if this throws, the e-mails may have been queued. */
export async function queueBulkEmail(body: BulkEmailRequest) {
  const reply = await replyOf(getClient().functions.invoke('send-bulk-email', { body }), QUEUE_MS);
  const answer = BulkAnswer.safeParse(reply).data;
  if (!answer) throw new Error('Bulk email queue was not acknowledged');
  return answer;
}

const BookingAnswer = z.object({
  success: z.literal(true),
  queued: z.int().min(0),
  /** Missing if the region's backend can't schedule e-mails yet. */
  scheduled: z.int().min(0).optional().catch(undefined),
  waiting: z.int().min(0).catch(0),
  message: z.unknown().optional(),
});

/** Queues the visits' booking e-mails. Even if this throws, they may have been queued. */
export async function queueBookingEmails(body: BatchNotifyRequest) {
  const reply = await replyOf(getClient().functions.invoke('batch-notify', { body }), QUEUE_MS);
  const answer = BookingAnswer.safeParse(reply).data;
  if (!answer || answer.queued > body.jobIds.length) throw new Error('Booking emails were not acknowledged');
  return {
    queued: answer.queued,
    scheduled: answer.scheduled,
    waiting: answer.waiting,
    wereRecentlyNotified: !answer.queued && answer.message === RECENTLY_CONFIRMED,
  };
}

const PreviewAnswer = z.object({ preview: z.object({ subject: z.string(), text: z.string() }) });

/** A visit's booking e-mail as the client would get it. Null if the backend returns none. */
export async function previewBookingEmail(
  body: BatchNotifyRequest,
): Promise<BatchNotifyPreview['preview'] | null> {
  const call = getClient().functions.invoke('batch-notify', { body: { ...body, preview: true } });
  const reply = await replyOf(call, PREVIEW_MS).catch(() => null);
  return PreviewAnswer.safeParse(reply).data?.preview ?? null;
}
