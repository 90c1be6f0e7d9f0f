import { z } from 'zod';
import { getClient } from '@/core/backend/state';
import { replyOf } from '@/core/net';
import { readAllPages } from '@/core/readAllPages';
import {
  type BatchNotifyRequest,
  type BulkEmailRequest,
  RECENTLY_CONFIRMED,
} from '../../../supabase/functions/_shared/mail/wire';
import type { TimedVisit } from './visitTimes';

const QUEUE_MS = 30_000;

/** The whole runs of those days, each visit at the place where it is worked. */
export async function fetchRunVisits(
  businessId: string,
  firstDay: string,
  lastDay: string,
): Promise<TimedVisit[]> {
  const rows = await readAllPages(() =>
    getClient()
      .from('jobs')
      .select(
        `id, scheduled_date, sort_order, created_at, duration_minutes, property_id, lat, lng, fixed_start_time,
         assigned_to, status, started_at, completed_at, clients(lat, lng)`,
      )
      .eq('user_id', businessId)
      .not('archived', 'is', true)
      .not('status', 'in', '(washed_out,skipped)')
      .gte('scheduled_date', firstDay)
      .lte('scheduled_date', lastDay)
      .order('scheduled_date')
      .order('id'),
  );
  return rows.map(({ clients: client, property_id, ...visit }) => ({
    ...visit,
    lat: (property_id ? visit.lat : null) ?? client?.lat,
    lng: (property_id ? visit.lng : null) ?? client?.lng,
  }));
}

const BulkAnswer = z.object({ success: z.literal(true), sent: z.number().positive() });

/** How many e-mails were queued, which may be fewer than the clients. Throws when none is confirmed. */
export async function queueBulkEmail(clientIds: string[], message: string): Promise<number> {
  const body: BulkEmailRequest = { clientIds, message };
  const reply = await replyOf(getClient().functions.invoke('send-bulk-email', { body }), QUEUE_MS);
  const answer = BulkAnswer.safeParse(reply).data;
  if (!answer) throw new Error('Bulk email queue was not acknowledged');
  return answer.sent;
}

const BookingAnswer = z.object({
  success: z.literal(true),
  queued: z.int().min(0),
  message: z.unknown().optional(),
});

/** One e-mail for each visit. Throws without a clear answer: they may have been queued all the same. */
export async function queueBookingEmails(body: BatchNotifyRequest) {
  const reply = await replyOf(getClient().functions.invoke('batch-notify', { body }), QUEUE_MS);
  const answer = BookingAnswer.safeParse(reply).data;
  if (!answer || answer.queued > body.jobIds.length) throw new Error('Booking emails were not acknowledged');
  return {
    queued: answer.queued,
    wereRecentlyNotified: !answer.queued && answer.message === RECENTLY_CONFIRMED,
  };
}
