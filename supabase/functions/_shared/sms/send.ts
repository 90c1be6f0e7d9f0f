import { heldUntil, isGoodSendTime, isStartOver } from '../sendTime.ts';
import { type ComposedSms, composeSms, type SmsSubject } from './draft.ts';
import { handToService, type SmsOutcome } from './service.ts';
import { type Balance, balanceOf, smsRefusal, type Texting, type TextingBusiness } from './texting.ts';

export interface SmsOrder extends SmsSubject {
  /** An instant. Without it, the text goes as soon as it may. */
  send_after?: string;
  /** A repeated key sends nothing. The answer says how the first text stands. */
  idempotency_key: string;
}

interface Standing {
  status: string;
  twilio_sid: string | null;
  error_code: string | null;
  send_after: string | null;
}

/**
 * Sends a text, or stores it for later. The caller has checked who asks. Throws a `Refusal`: "unconfirmed" if the text
 * may have gone. After any other error, this call has sent nothing.
 */
export async function sendClientSms(texting: Texting, business: TextingBusiness, order: SmsOrder) {
  const { server } = texting;
  const key = { user_id: business.id, idempotency_key: order.idempotency_key };
  const earlier = await standingOf(texting, key);
  if (earlier) return answerFor(texting, business, earlier);

  const draft = await composeSms(texting, business, order);
  // The visit has moved since the app loaded it, so the time in the text is outdated.
  if (order.visit_date && draft.visit?.day !== order.visit_date) throw smsRefusal('visit_moved');
  const { kind, job_id, invoice_id, visit, credits } = draft;
  const row = {
    ...order,
    ...key,
    kind,
    job_id,
    invoice_id,
    visit_date: visit?.day,
    credits,
    body: draft.text,
    phone: draft.to,
  };
  const { data: added, error } = await server.rpc('add_sms', {
    p_text: { ...row, ...timesOf(business, order, draft) },
  });
  // An error without a `code` means that the database's answer was lost. The database may still have stored the text,
  // and then the text will be sent.
  if (error) throw error.code ? error : smsRefusal('unconfirmed');
  if (added.error) throw smsRefusal(added.error);

  if (added.is_claimed) {
    const { fate } = await handOverSms(texting, added.id, draft, { isWatched: true });
    if (fate === 'sent') return { status: 'sent', ...usageIn(await knownBalance(texting, business)) };
    throw smsRefusal(fate === 'unknown' ? 'unconfirmed' : errorOf(fate));
  }
  // The text is stored, and will go later.
  const standing = await standingOf(texting, key).catch(() => null);
  if (!standing) throw smsRefusal('unconfirmed');
  return answerFor(texting, business, standing);
}

function timesOf(business: TextingBusiness, { template, send_after }: SmsOrder, { visit }: ComposedSms) {
  const wanted = send_after ? new Date(send_after) : new Date();
  // These two texts are of no use later.
  const isForNow = template === 'on_my_way' || template === 'day_before';
  if (send_after && (isForNow || !isGoodSendTime(wanted, business, visit?.day)))
    throw smsRefusal('bad_send_time');
  const held = heldUntil(business, wanted);
  const isHeldTooLong = held && (isForNow || (!!visit && isStartOver(business, visit, held)));
  if (isHeldTooLong) throw smsRefusal('outside_hours');
  return { scheduled_for: send_after, send_after: held ?? send_after };
}

async function standingOf({ server }: Texting, key: { user_id: string; idempotency_key: string }) {
  const read = server.from('sms_messages').select('status, twilio_sid, error_code, send_after').match(key);
  return (await read.maybeSingle().throwOnError()).data;
}

async function answerFor(texting: Texting, business: TextingBusiness, text: Standing) {
  if (text.twilio_sid) return { status: 'sent', ...usageIn(await knownBalance(texting, business)) };
  if (text.status === 'queued') throw smsRefusal('unconfirmed');
  if (text.status === 'failed')
    throw smsRefusal(text.error_code === 'opted_out' ? 'opted_out' : 'provider_error');
  const balance = await knownBalance(texting, business);
  // A text without `send_after` waits for one of two reasons: there are too few credits, or a new business has reached
  // today's limit. If no text lacks credits (`packs.waiting` is 0), it is the limit.
  const awaitingDay = !text.send_after && balance?.packs.waiting === 0;
  const awaitingCredits = !text.send_after && !awaitingDay;
  return {
    status: 'scheduled',
    sendAfter: text.send_after,
    awaitingCredits,
    awaitingDay,
    ...usageIn(balance),
  };
}

/** Null instead of an error if the figures can't be read, as the text itself was sent or stored. */
const knownBalance = (texting: Texting, business: TextingBusiness) =>
  balanceOf(texting, business.id).catch(() => null);

const usageIn = (balance: Balance | null) =>
  balance && { used: balance.usage.used, limit: balance.usage.limit };

const errorOf = (fate: SmsOutcome['fate']) => (fate === 'stopped' ? 'opted_out' : 'provider_error');

/**
 * Hands a claimed text to the SMS service and records the outcome. `isWatched`: a member waits for it. If nobody does,
 * the app's bell lists a failure, and a busy service is asked again later. Never throws.
 */
export async function handOverSms(
  { server, env }: Texting,
  id: string,
  draft: ComposedSms,
  { isWatched }: { isWatched: boolean },
): Promise<SmsOutcome> {
  const outcome = await handToService(env, { id, ...draft });
  try {
    if (outcome.fate === 'sent') {
      await server.rpc('record_sms', { p_id: id, p_sid: outcome.sid, p_status: 'sent' }).throwOnError();
    } else if (outcome.fate !== 'unknown') {
      const p_error = outcome.fate === 'busy' && !isWatched ? null : errorOf(outcome.fate);
      await server.rpc('release_sms', { p_id: id, p_error, p_surface: !isWatched }).throwOnError();
    }
  } catch (error) {
    console.error(`Text ${id} is ${outcome.fate}, but that was not noted: ${(error as Error).message}`);
  }
  return outcome;
}
