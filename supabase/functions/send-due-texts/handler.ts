import { Refusal } from '../_shared/answer.ts';
import { businessDayOf, daysBetween } from '../_shared/businessDay.ts';
import { scheduled } from '../_shared/scheduled.ts';
import { heldUntil, isReminderTime, isToldTooLate, type VisitStart } from '../_shared/sendTime.ts';
import { composeSms, type SmsSubject } from '../_shared/sms/draft.ts';
import { handOverSms } from '../_shared/sms/send.ts';
import { findAtService, hasSmsService, type SmsOutcome } from '../_shared/sms/service.ts';
import { smsRefusal, type Texting, type TextingBusiness, textingBusiness } from '../_shared/sms/texting.ts';
import { NoAnswer, takeTurns } from '../_shared/turns.ts';

type DueText = SmsSubject & { id: string; user_id: string; send_after: string | null; created_at: string };

/**
 * Whether the text reminds a client of tomorrow's visit. Nearly all reminders in this queue come from
 * `queue_visit_reminders`, as a reminder that a member sends goes out at once.
 */
const isReminder = ({ template }: DueText) => template === 'day_before';

const TURNS = { kind: 'text', atOnce: 10 };
/** How late an "on my way" text may be. It only waits if it didn't reach the SMS service. */
const ON_THE_WAY_MS = 10 * 60_000;

/** Refusals which say that there is nothing left to tell, so nobody needs to hear of them. */
const POINTLESS = ['bad_request', 'job_not_found', 'invoice_not_found'];

/** Each minute, sends the texts that waited for their time, for texting hours or for credits. */
export const handler = scheduled(async (run) => {
  if (!hasSmsService(run.env)) throw new Refusal('server_misconfigured');
  await settleDoubts(run);
  const p_a_minute = 60 * Number(run.env('SMS_A_SECOND') || 1);
  const { data } = await run.server.rpc('texts_due', { p_a_minute }).throwOnError();
  await takeTurns(run, TURNS, data as DueText[], async (text) => {
    const fate = (await sendOrEnd(run, text))?.fate;
    if (fate === 'busy') return 'stop';
    if (fate === 'unknown') throw new NoAnswer('it may have gone');
  });
});

/**
 * Asks the SMS service for the texts whose answer was lost, or whose run was cut off. Texts that it doesn't have are
 * tried again.
 */
async function settleDoubts({ server, env }: Texting): Promise<void> {
  const { data } = await server.rpc('texts_in_doubt').throwOnError();
  await Promise.all(
    data.map(async (text) => {
      try {
        const p_sid = await findAtService(env, text, new Date(text.sent_at));
        await (
          p_sid
            ? server.rpc('record_sms', { p_id: text.id, p_sid, p_status: 'sent' })
            : server.rpc('release_sms', { p_id: text.id, p_error: null, p_surface: false })
        ).throwOnError();
      } catch (error) {
        console.warn(`Whether text ${text.id} has gone is not known yet: ${(error as Error).message}`);
      }
    }),
  );
}

/** Returns the SMS service's answer, if it was called. */
async function sendOrEnd(texting: Texting, text: DueText): Promise<SmsOutcome | void> {
  try {
    return await send(texting, text);
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    // An expired reminder isn't dropped, so that the owner can still call the client.
    if (isReminder(text) && error.code !== 'expired') return drop(texting, text);
    const ending = POINTLESS.includes(error.code)
      ? { error_code: 'cancelled' }
      : { error_code: error.code, surfaced_at: new Date() };
    await changeWaiting(texting, text, { status: 'failed', ...ending });
  }
}

async function send(texting: Texting, text: DueText): Promise<SmsOutcome | void> {
  const business = await textingBusiness(texting, text.user_id);
  const draft = await composeSms(texting, business, text);
  if (isReminder(text) && draft.visit?.day !== text.visit_date) throw smsRefusal('visit_moved');
  const now = new Date();
  const send_after = heldUntil(business, now);
  if (draft.visit && isTooLate(business, text, draft.visit, send_after ?? now)) throw new Refusal('expired');
  if (send_after) return changeWaiting(texting, text, { send_after });

  const claim = {
    p_id: text.id,
    p_phone: draft.to,
    p_body: draft.text,
    p_credits: draft.credits,
    p_visit_date: draft.visit?.day,
  };
  const { data: isClaimed } = await texting.server.rpc('claim_sms', claim).throwOnError();
  if (isClaimed) return handOverSms(texting, text.id, draft, { isWatched: false });
  if (isReminder(text)) throw smsRefusal('allowance_used');
}

function isTooLate(business: TextingBusiness, text: DueText, visit: VisitStart, at: Date): boolean {
  if (text.template === 'on_my_way') return at.getTime() - Date.parse(text.created_at) > ON_THE_WAY_MS;
  const daysAhead = daysBetween(businessDayOf(business, at), visit.day);
  if (isReminder(text)) return daysAhead !== 1 || !isReminderTime(business, at);
  return daysAhead < 0 || isToldTooLate(business, visit, new Date(text.send_after ?? text.created_at), at);
}

/** Deletes a reminder. Nobody asked for it, so nobody needs to know that it isn't sent. */
async function drop({ server }: Texting, { id }: DueText): Promise<void> {
  await server.from('sms_messages').delete().match({ id, status: 'scheduled' }).throwOnError();
}

/** Does nothing if the text was cancelled meanwhile, or sent by another run. */
async function changeWaiting({ server }: Texting, { id }: DueText, change: object): Promise<void> {
  await server.from('sms_messages').update(change).match({ id, status: 'scheduled' }).throwOnError();
}
