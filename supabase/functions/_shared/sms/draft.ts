import { businessDayOf } from '../businessDay.ts';
import { viewUrlOf } from '../cards/links.ts';
import { recordsWithLink } from '../mail/invoiceMail.ts';
import { hasWaitedLong, isArrivalOverToday, isStartOver, usefulUntil, type VisitStart } from '../sendTime.ts';
import { rowOf } from '../staff.ts';
import { isOneOf, OWED_INVOICE_STATUSES, PAID_INVOICE_STATUSES } from '../states.ts';
import { smsSegmentCount } from '../templates/segments.ts';
import { textableNumber } from './phone.ts';
import { requireSignerDetails, smsRefusal, type Texting, type TextingBusiness } from './texting.ts';
import type { SmsTemplate } from './wire.ts';
import { type Addressing, invoiceSmsBody, signed, visitSmsBody } from './wording.ts';

/** What a text is about. Requests and rows of `sms_messages` have these fields. */
export interface SmsSubject {
  client_id: string;
  template: SmsTemplate;
  job_id?: string | null;
  invoice_id?: string | null;
  eta?: string | null;
  /** The day that the visit had when the text was requested. */
  visit_date?: string | null;
  /** Only for a text that has waited. */
  created_at?: string;
}

interface Content {
  kind: 'invoice' | 'on_my_way' | 'reminder';
  body: string;
  job_id?: string;
  invoice_id?: string;
  visit?: VisitStart;
}

export interface ComposedSms extends Content {
  from: string;
  to: string;
  /** `body` with its signature: what the client gets. */
  text: string;
  credits: number;
  usefulUntil: Date;
}

/** Only an absurdly long name makes a text cost more. The SMS service itself would take up to 1,600 characters. */
const MOST_CREDITS = 6;

/**
 * Writes a text from the records as they are now. Throws a `Refusal` if it can't go: "bad_request" means that its visit
 * or invoice isn't the client's, or is over.
 */
export async function composeSms(
  texting: Texting,
  business: TextingBusiness,
  subject: SmsSubject,
): Promise<ComposedSms> {
  const { server } = texting;
  const { sender } = business;
  if (!sender?.phone_number) throw smsRefusal('no_sender');
  if (sender.step !== 'approved') throw smsRefusal('sender_not_approved');
  requireSignerDetails(business);

  const client = await rowOf(server, 'clients', subject.client_id, [business.id]);
  const content = await contentOf(texting, business, subject, { business, clientName: client.name });
  const [from, to] = [sender.phone_number, textableNumber(business.country, client.phone)];
  if (!to) throw smsRefusal('no_phone');

  const earlierTexts = server.from('sms_messages').select('id').match({ user_id: business.id, phone: to });
  const [stops, earlier] = await Promise.all([
    server
      .from('sms_stops')
      .select('phone')
      .match({ phone: to, sender: from, is_over: false })
      .throwOnError(),
    earlierTexts.in('status', ['sent', 'delivered']).limit(1).throwOnError(),
  ]);
  if (stops.data.length) throw smsRefusal('opted_out');

  const text = signed(content.body, business, !earlier.data.length);
  const credits = smsSegmentCount(text);
  if (credits > MOST_CREDITS) throw smsRefusal('too_long');
  // "Heading to you now" is only true for a short time. With "0:00" as its start, today's visit counts as begun, and
  // `usefulUntil` then returns a time only 15 minutes from now.
  const start = content.kind === 'on_my_way' ? { ...content.visit!, time: '0:00' } : content.visit;
  return { ...content, from, to, text, credits, usefulUntil: usefulUntil(business, start) };
}

async function contentOf(
  texting: Texting,
  business: TextingBusiness,
  { template, client_id, job_id, invoice_id, eta = null, visit_date, created_at }: SmsSubject,
  to: Addressing,
): Promise<Content> {
  if (template === 'invoice_send' || template === 'invoice_reminder') {
    if (!invoice_id) throw smsRefusal('bad_request');
    const { invoice_number, link } = await invoiceOf(texting, business, { invoice_id, client_id, template });
    return { kind: 'invoice', invoice_id, body: invoiceSmsBody(template, to, { invoice_number, link }) };
  }

  const job = job_id && (await rowOf(texting.server, 'jobs', job_id, [business.id]));
  if (
    !job ||
    job.client_id !== client_id ||
    job.status !== 'pending' ||
    job.archived ||
    !job.scheduled_date
  ) {
    throw smsRefusal('bad_request');
  }
  const day = job.scheduled_date;
  const today = businessDayOf(business);
  // For a later day, the text is worded as a confirmation, and so names the visit's day.
  const isOnTheWay = template === 'on_my_way' && day <= today;
  const hasMoved = !!visit_date && visit_date !== day;
  // The arrival time may be outdated, as the day's plan can change.
  const isOld = hasMoved || (!!created_at && hasWaitedLong(created_at));
  const estimate = isOld || (eta && isArrivalOverToday(business, day, eta)) ? null : eta;
  const time = isOnTheWay ? soon(business, day, eta) : (job.fixed_start_time ?? estimate);
  const isUnmoved =
    template === 'booking_reschedule' &&
    !!created_at &&
    !(await checkNewDay(texting, job.id, { day, hasMoved, created_at }));
  const body = visitSmsBody(isUnmoved ? 'booking_confirmation' : template, to, {
    service: job.service_type,
    day,
    time,
    today,
  });
  const visit = { day, time: job.fixed_start_time ?? (hasMoved ? null : eta) };
  return { kind: isOnTheWay ? 'on_my_way' : 'reminder', job_id: job.id, visit, body };
}

/** Whether the visit's day is still news to the client, after a text about its move has waited. */
async function checkNewDay(
  { server }: Texting,
  p_job_id: string,
  { day, hasMoved, created_at }: { day: string; hasMoved: boolean; created_at: string },
): Promise<boolean> {
  const known = server.rpc('known_day_of', { p_job_id, p_notice_asked_at: created_at });
  const { data: knownDay } = await known.throwOnError();
  // Without a `knownDay`, we don't know which day the client expects. Then the day counts as news, as the text is about
  // a move. But if the visit has moved again since the text was requested (`hasMoved`), it may be back on the day that
  // the client expects.
  return knownDay ? knownDay !== day : !hasMoved;
}

const HOUR_MS = 3_600_000;

/** The arrival. Null if it is over an hour ahead, as a crew on its way arrives earlier than that. */
const soon = (business: TextingBusiness, day: string, eta: string | null = null): string | null =>
  /^\d/.test(eta ?? '') && !isStartOver(business, { day, time: eta }, new Date(Date.now() + HOUR_MS))
    ? null
    : eta;

async function invoiceOf(
  texting: Texting,
  business: TextingBusiness,
  { invoice_id, client_id, template }: SmsSubject & { invoice_id: string },
) {
  const invoice = await rowOf(texting.server, 'invoices', invoice_id, [business.id]);
  const isOver =
    template === 'invoice_reminder'
      ? !isOneOf(OWED_INVOICE_STATUSES, invoice.status)
      : isOneOf([...PAID_INVOICE_STATUSES, 'void'], invoice.status);
  if (invoice.client_id !== client_id || invoice.type !== 'invoice' || isOver)
    throw smsRefusal('bad_request');
  const token = invoice.share_token || (await recordsWithLink(texting, invoice_id))!.invoice.share_token!;
  return { invoice_number: invoice.invoice_number, link: viewUrlOf(texting.env, token) };
}
