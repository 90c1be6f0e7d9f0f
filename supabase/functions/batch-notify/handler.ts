import { z } from 'zod';
import { bodyOf, type Handler } from '../_shared/answer.ts';
import { serverClient } from '../_shared/clients.ts';
import { limitQueuedMails } from '../_shared/mail/clientMail.ts';
import { bookingNotice, type Visit } from '../_shared/mail/notices.ts';
import {
  type BatchNotifyAnswer,
  MOST_IN_BATCH,
  MOST_NOTE_LETTERS,
  RECENTLY_CONFIRMED,
} from '../_shared/mail/wire.ts';
import { requireStaff } from '../_shared/staff.ts';

/** Each batch brings the days and times of all batches. */
const MOST_BYTES = 1024 * 1024;

// A day or a time that can't be read is left out of its notice, and doesn't stop the others.
const Batch = z.object({
  jobIds: z.array(z.guid()).min(1).max(MOST_IN_BATCH),
  customNote: z.string().trim().max(MOST_NOTE_LETTERS).optional(),
  isReschedule: z.boolean().optional(),
  previousDates: z.record(z.string(), z.iso.date().optional().catch(undefined)).default({}),
  etas: z.record(z.string(), z.iso.time().optional().catch(undefined)).default({}),
});

/** Queues a booking notice for each visit. `send-queued-mails` sends them. */
export const handler: Handler = async (request, env) => {
  const { jobIds, customNote, isReschedule, previousDates, etas } = await bodyOf(request, Batch, MOST_BYTES);
  const server = serverClient(env);
  const p_business_ids = await requireStaff(request, server);

  const read = server.rpc('visits_to_notify', { p_business_ids, p_job_ids: jobIds });
  const visits: (Visit & { id: string; recipient: string })[] = (await read.throwOnError()).data;
  await limitQueuedMails(server, p_business_ids, visits.length);
  const p_mails = visits.map(({ id, recipient, ...visit }) => {
    const details = { isReschedule, previousDay: previousDates[id], eta: etas[id], note: customNote };
    return { job_id: id, day: visit.scheduled_date, recipient, details, ...bookingNotice(visit, details) };
  });
  const { queued, recent } = (await server.rpc('queue_booking_mails', { p_mails }).throwOnError()).data;

  const message = recent === new Set(jobIds).size ? RECENTLY_CONFIRMED : undefined;
  return Response.json({ success: true, queued, message } satisfies BatchNotifyAnswer);
};
