import { present } from '../_shared/documents/formatters.ts';
import { autopayOfferWithVisit } from '../_shared/mail/autopayOffer.ts';
import type { MailContext } from '../_shared/mail/clientMail.ts';
import {
  type BookingDetails,
  bookingNotice,
  lockedTimeOf,
  type VisitToTell,
} from '../_shared/mail/notices.ts';
import type { WaitingMail } from '../_shared/mail/waitingMail.ts';
import { receiptFor } from './receipt.ts';
import { hasWaitedLong, isToldTooLate } from '../_shared/sendTime.ts';

/** A mail that `claim_queued_mails` returns. */
export interface QueuedMail extends WaitingMail {
  /** Only for a booking notice. `day` is the day in its text. Without a `visit` there is nothing left to tell. */
  booking: {
    day: string;
    created_at: string;
    due_at: string;
    details: BookingDetails;
    visit: VisitToTell | null;
  } | null;
  /** The paid invoice, if the mail is a receipt. */
  receipt_of: string | null;
}

/** The mail as it should go now: a visit can change while its notice waits. Null if the mail was dropped. */
export async function renewMail(post: MailContext, mail: QueuedMail): Promise<QueuedMail | null> {
  if (mail.receipt_of) return receiptFor(post, mail, mail.receipt_of);
  if (!mail.booking) return mail;
  const { server } = post;
  const { day, created_at, details } = mail.booking;
  const visit = toTell(mail.booking);
  const p_mail_id = mail.id;

  // The mail may have gone, so it can only be repeated unchanged.
  if (mail.was_tried) {
    if (visit?.scheduled_date === day) return mail;
    await server
      .rpc('record_client_mail', { p_mail_id, p_message_id: null, p_status: 'failed' })
      .throwOnError();
    return null;
  }
  if (!visit) {
    await server.rpc('drop_booking_mail', { p_mail_id }).throwOnError();
    return null;
  }

  const { scheduled_date: p_day, recipient } = visit;
  // The day that the client knows now, or knew when this notice was queued.
  const knownDay = visit.known_day ?? details.knownDay;
  // The estimated arrival time is left out if the visit has moved to another day, or if the notice has waited for so
  // long that the day's plan may have changed.
  const isFresh = p_day === day && !hasWaitedLong(created_at);
  const p_details = {
    ...details,
    eta: lockedTimeOf(visit) ?? (isFresh ? details.eta : null),
    knownDay,
    // A visit that is back on the day that the client knows has not moved.
    isReschedule: details.isReschedule && (knownDay ?? details.previousDay) !== p_day,
  };
  const { subject, ...notice } = bookingNotice(visit, p_details);
  const offer = await autopayOfferWithVisit(post, visit);
  const body = present([notice.body, offer?.text]).join('\n\n');
  const words = { p_recipient: recipient, p_subject: subject, p_body: body };
  await server.rpc('reword_booking_mail', { p_mail_id, p_day, p_details, ...words }).throwOnError();
  return { ...mail, recipient, subject, body };
}

/** The visit, unless it should have begun while its notice waited. */
function toTell({ day, due_at, details, visit }: NonNullable<QueuedMail['booking']>) {
  if (!visit) return null;
  const { business, scheduled_date } = visit;
  const time = lockedTimeOf(visit) ?? (scheduled_date === day ? details.eta : null);
  return isToldTooLate(business, { day: scheduled_date, time }, new Date(due_at)) ? null : visit;
}
