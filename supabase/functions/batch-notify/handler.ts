import { z } from 'zod';
import { bodyOf, type Handler, Refusal } from '../_shared/answer.ts';
import { serverClient } from '../_shared/clients.ts';
import { present } from '../_shared/documents/formatters.ts';
import { autopayOfferWithVisit } from '../_shared/mail/autopayOffer.ts';
import { limitQueuedMails } from '../_shared/mail/clientMail.ts';
import { bookingNotice, lockedTimeOf, type Visit, type VisitToTell } from '../_shared/mail/notices.ts';
import {
  BAD_SEND_TIME,
  type BatchNotifyAnswer,
  type BatchNotifyPreview,
  MOST_IN_BATCH,
  MOST_NOTE_LETTERS,
  RECENTLY_CONFIRMED,
} from '../_shared/mail/wire.ts';
import { isGoodSendTime } from '../_shared/sendTime.ts';
import { requireStaff } from '../_shared/staff.ts';
import { storableText } from '../_shared/storable.ts';

/**
 * More than usual: the app splits a long list into batches, and sends each with the days and times of the whole list.
 */
const MOST_BYTES = 1024 * 1024;

// An invalid previous day or arrival time is ignored.
const Batch = z.object({
  jobIds: z.array(z.guid()).min(1).max(MOST_IN_BATCH),
  customNote: z.string().overwrite(storableText).trim().max(MOST_NOTE_LETTERS).optional(),
  isReschedule: z.boolean().optional(),
  previousDates: z.record(z.string(), z.iso.date().optional().catch(undefined)).default({}),
  days: z.record(z.string(), z.string()).default({}),
  etas: z.record(z.string(), z.iso.time().optional().catch(undefined)).default({}),
  sendAfter: z.record(z.string(), z.string()).default({}),
  preview: z.boolean().optional(),
});

/**
 * Queues the visits' booking notices, which `send-queued-mails` sends. A preview only returns the first notice's text.
 */
export const handler: Handler = async (request, env) => {
  const server = serverClient(env);
  const p_business_ids = await requireStaff(request, server);
  const { jobIds, customNote, isReschedule, previousDates, days, etas, sendAfter, preview } = await bodyOf(
    request,
    Batch,
    MOST_BYTES,
  );

  const p_job_ids = preview ? jobIds.slice(0, 1) : jobIds;
  const read = server.rpc('visits_to_notify', { p_business_ids, p_job_ids });
  const found: VisitToTell[] = (await read.throwOnError()).data;
  // Leaves out visits that were moved since the caller loaded the list: its arrival times no longer hold for them.
  const visits = found.filter(({ id, scheduled_date }) => (days[id] ?? scheduled_date) === scheduled_date);
  const p_mails = visits.map(({ id, recipient, known_day, ...visit }) => {
    const moved = isReschedule && { isReschedule, previousDay: previousDates[id], knownDay: known_day };
    const details = { ...moved, eta: lockedTimeOf(visit) ?? etas[id], note: customNote };
    const send_after = sendTimeOf(visit, sendAfter[id]);
    const words = bookingNotice(visit, details);
    return { job_id: id, day: visit.scheduled_date, recipient, details, send_after, ...words };
  });
  if (preview) {
    const [mail] = p_mails;
    const offer = mail && (await autopayOfferWithVisit({ server, env }, visits[0]!));
    const words = mail
      ? { subject: mail.subject, text: present([mail.body, offer?.text]).join('\n\n') }
      : null;
    return Response.json({ success: true, preview: words } satisfies BatchNotifyPreview);
  }

  await limitQueuedMails(server, p_business_ids, visits.length);
  const queue = server.rpc('queue_booking_mails', { p_mails });
  const { queued, scheduled, waiting, recent } = (await queue.throwOnError()).data;
  const message = recent === new Set(jobIds).size ? RECENTLY_CONFIRMED : undefined;
  const answer = { success: true, queued, scheduled, waiting: waiting || undefined, message } as const;
  return Response.json(answer satisfies BatchNotifyAnswer);
};

/**
 * When to mail a visit's notice, if the caller chose a time. Throws if the time isn't allowed, which refuses the whole
 * batch.
 */
function sendTimeOf({ business, scheduled_date }: Visit, sendAfter?: string): Date | undefined {
  if (sendAfter === undefined) return undefined;
  const at = new Date(sendAfter);
  if (!isGoodSendTime(at, business, scheduled_date)) throw new Refusal(BAD_SEND_TIME, BAD_SEND_TIME);
  return at;
}
