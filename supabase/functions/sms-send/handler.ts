import { z } from 'zod';
import { bodyOf } from '../_shared/answer.ts';
import { limit } from '../_shared/limits.ts';
import { composeSms } from '../_shared/sms/draft.ts';
import { sendClientSms } from '../_shared/sms/send.ts';
import { smsRefusal, type TextingCaller, textingHandler } from '../_shared/sms/texting.ts';
import { SMS_TEMPLATES } from '../_shared/sms/wire.ts';
import { storableText } from '../_shared/storable.ts';
import { smsSegmentCount } from '../_shared/templates/segments.ts';

const instant = z.iso.datetime({ offset: true });
const Subject = z.object({
  client_id: z.guid(),
  template: z.enum(SMS_TEMPLATES),
  job_id: z.guid().optional(),
  invoice_id: z.guid().optional(),
  visit_date: z.iso.date().optional(),
  eta: z.string().overwrite(storableText).trim().min(1).max(40).optional(),
});
const Order = z.discriminatedUnion('action', [
  Subject.extend({
    action: z.literal('send'),
    send_after: instant.optional(),
    idempotency_key: z.string().min(1).max(200),
  }),
  Subject.extend({ action: z.literal('preview') }),
  z.object({ action: z.literal('cancel'), message_id: z.guid() }),
  z.object({ action: z.literal('mark_read'), client_id: z.guid(), until: instant.optional() }),
]);

/** Texts a client for the owner or the office, shows or cancels such a text, and marks replies as read. */
export const handler = textingHandler(async (request, caller) => {
  const order = await bodyOf(request, Order);
  if (order.action === 'cancel') return cancel(caller, order.message_id);
  if (order.action === 'mark_read') return markRead(caller, order.client_id, order.until);
  if (order.action === 'preview') {
    const { body, text, credits } = await composeSms(caller, caller.business, order);
    return { body, segments: smsSegmentCount(body), text, text_segments: credits };
  }
  // Credits limit what is sent, but not what is stored for later.
  await limit(caller.server, { kind: 'sms', subject: caller.business.id, most: 2000, minutes: 60 });
  return sendClientSms(caller, caller.business, order);
});

/** A second cancel succeeds too: the answer to the first may have been lost. */
async function cancel({ server, business }: TextingCaller, id: string) {
  const text = { id, user_id: business.id };
  const cancelled = { status: 'failed', error_code: 'cancelled' };
  await server
    .from('sms_messages')
    .update(cancelled)
    .match({ ...text, status: 'scheduled' })
    .throwOnError();
  const { data } = await server
    .from('sms_messages')
    .select('id')
    .match({ ...text, ...cancelled })
    .throwOnError();
  if (!data.length) throw smsRefusal('already_sent');
  return {};
}

/**
 * Marks the client's replies as read, and our texts that have failed. Our other texts can still fail, so they stay
 * unread: then the app can show the failure.
 */
async function markRead({ server, business }: TextingCaller, client_id: string, until?: string) {
  const mark = server
    .from('sms_messages')
    .update({ read_at: new Date() })
    .match({ user_id: business.id, client_id })
    .is('read_at', null)
    .or('direction.eq.in,surfaced_at.not.is.null');
  await (until ? mark.lte('created_at', until) : mark).throwOnError();
  return {};
}
