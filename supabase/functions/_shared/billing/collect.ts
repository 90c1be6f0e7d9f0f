import { Refusal } from '../answer.ts';
import { chargeInvoice } from '../cards/charge.ts';
import type { Row } from '../database.ts';
import { fetchBusiness } from '../documents/records.ts';
import type { MailContext } from '../mail/clientMail.ts';
import { mailInvoice } from '../mail/invoiceMail.ts';
import type { Run } from '../scheduled.ts';
import { sendClientSms } from '../sms/send.ts';
import { textingBusiness } from '../sms/texting.ts';
import { isOneOf, OPEN_INVOICE_STATUSES } from '../states.ts';
import { invoiceChannel, seasonBillChannel } from './invoiceChannel.ts';

/** The processor limits requests per second. For mails, `sendMail` waits as the mail service demands. */
const CHARGES_AT_ONCE = 10;
const MAILS_AT_ONCE = 30;
/**
 * After this time, a charge or mail isn't tried again. The mail service recognises a repeated mail for only a day, so a
 * later try could send it twice.
 */
const LONGEST_WAIT_MS = 23 * 3_600_000;

/** Refusals that may pass: the charge is tried again in a few minutes. */
const PASSING = [
  'processor_unreachable',
  'server_misconfigured',
  'race_condition',
  'checkout_active',
  'invoice_changed',
];
/** AutoPay isn't possible any more, so the invoice is sent to the client instead. */
const UNCHARGED = ['setup_required', 'online_payments_off', 'card_payments_disabled', 'stripe_not_onboarded'];
const TEXTED = ['sms', 'both'];
/** Refusals after which the text message may have been sent, or will be */
const MAY_HAVE_GONE = ['unconfirmed', 'already_scheduled', 'already_sent'];
const SETTLED = ['already_paid', 'invoice_closed', 'invoice_not_found'];

type Work = Row<'invoices_to_collect'> & { begun_at: string; tried_at: string };

/**
 * "later" and "busy" are tried again. "busy" means that no more mails are taken at present. "uncharged": it is sent
 * instead, at its next turn.
 */
type Outcome = 'done' | 'refused' | 'later' | 'busy' | 'uncharged';

/** Charges and sends the invoices of `invoices_to_collect`. */
export async function collectInvoices(run: Run): Promise<void> {
  async function workThrough(p_charges: boolean): Promise<void> {
    let p_is_mail_out = false;
    const atOnce = p_charges ? CHARGES_AT_ONCE : MAILS_AT_ONCE;
    // One mail or a few charges go first, so that an outage affects only these.
    for (let p_most = p_charges ? 3 : 1; run.hasRoom(); p_most = atOnce) {
      const claim = run.server.rpc('claim_invoices_to_collect', { p_charges, p_most, p_is_mail_out });
      const claimed = (await claim.throwOnError()).data as Work[];
      if (!claimed.length) return;
      const outcomes = await Promise.all(claimed.map((work) => settle(run, work)));
      const isHeldUp = !outcomes.some((outcome) => outcome === 'done' || outcome === 'refused');
      // If all claimed mails have to wait, the mail service may be down. Invoices that also go as a text message don't
      // show this: their mail may be waiting because of the business's daily limit.
      p_is_mail_out ||= isHeldUp && claimed.some(({ way }) => way !== 'charge' && !TEXTED.includes(way));
      await run.server.rpc('note_queue', {
        p_name: p_charges ? 'charge' : 'mail',
        p_is_held_up: isHeldUp || p_is_mail_out,
      });
      // The card processor may be down.
      if (p_charges && outcomes.every((outcome) => outcome === 'later')) return;
    }
  }
  await Promise.all([workThrough(false), workThrough(true)]);
}

async function settle(post: MailContext, work: Work): Promise<Outcome> {
  const { invoice_id, tried_at } = work;
  const outcome = await collect(post, work).catch((error: Error): Outcome => {
    console.error(`Invoice ${invoice_id} has to wait: ${error.message}`);
    return 'later';
  });
  if (outcome === 'busy') {
    // The mail wasn't sent, so it can wait without a time limit.
    const notBegun = post.server.from('invoices_to_collect').update({ begun_at: null });
    await notBegun.match({ invoice_id, tried_at }).throwOnError();
  }
  if (outcome !== 'done' && outcome !== 'refused') return outcome;
  const { error } = await post.server.rpc('end_collecting', {
    p_invoice_id: invoice_id,
    p_tried_at: tried_at,
    p_is_refused: outcome === 'refused',
  });
  if (error) console.error(`Invoice ${invoice_id} is ${outcome}, but that was not noted: ${error.message}`);
  return outcome;
}

async function collect(post: MailContext, work: Work): Promise<Outcome> {
  const { invoice_id, way, created_at, begun_at } = work;
  const waitedSince = Date.parse(way === 'charge' ? created_at : begun_at);
  if (Date.now() - waitedSince > LONGEST_WAIT_MS) return way === 'charge' ? 'refused' : 'done';
  const read = post.server.from('invoices').select().eq('id', invoice_id);
  const { data: invoice } = await read.single().throwOnError();
  if (way === 'asked') return send(post, invoice, { ...work, way: 'email' });
  // The invoice was already sent, by the owner or by a run that was cut off. It isn't charged any more either, as the
  // client may be paying it.
  const isMailLeft = way === 'both' && invoice.sent_via === 'sms';
  if (invoice.last_sent_at && !isMailLeft) return 'done';
  if (way === 'charge') return charge(post, invoice, work);
  if (way === 'declined') return sendUncharged(post, invoice, work);
  if (!['draft', 'sent'].includes(invoice.status)) return 'done';
  return send(post, invoice, isMailLeft ? { ...work, way: 'email' } : work);
}

async function charge(
  post: MailContext,
  invoice: Row<'invoices'>,
  { invoice_id, tried_at }: Work,
): Promise<Outcome> {
  const answer = await chargeInvoice(post, invoice);
  if (answer.success || SETTLED.includes(answer.code)) return 'done';
  if (UNCHARGED.includes(answer.code)) {
    const send = post.server
      .from('invoices_to_collect')
      .update({ way: 'declined', begun_at: null, tried_at: null });
    await send.match({ invoice_id, tried_at }).throwOnError();
    return 'uncharged';
  }
  return PASSING.includes(answer.code) ? 'later' : 'refused';
}

async function sendUncharged(post: MailContext, invoice: Row<'invoices'>, work: Work): Promise<Outcome> {
  if (!isOneOf(OPEN_INVOICE_STATUSES, invoice.status)) return 'done';
  const read = post.server.from('clients').select().eq('id', invoice.client_id!);
  const { data: client } = await read.single().throwOnError();
  const business = await fetchBusiness(post.server, invoice.user_id);
  const way = (invoice.seasonal_plan_id ? seasonBillChannel : invoiceChannel)(business, client);
  return way ? send(post, invoice, { ...work, way }) : 'done';
}

async function send(post: MailContext, invoice: Row<'invoices'>, work: Work): Promise<Outcome> {
  const isTexted = work.way !== 'email' && (await text(post, invoice, work));
  if (work.way === 'sms' && isTexted) return 'done';
  const mail = await mailInvoice(post, invoice.id);
  if (mail.success) return 'done';
  if (mail.isBusy) return 'busy';
  // `isFinal`: the owner's own mailbox didn't say whether it has sent the mail. Then the mail isn't tried again. The
  // invoice becomes a draft again, for the owner to send.
  return mail.code === 'email_unconfirmed' && !mail.isFinal ? 'later' : 'done';
}

/**
 * Queues the text message for `send-due-texts`, which tries again while the SMS service is busy. Returns false if it
 * can't be sent, such as after the client's STOP.
 */
async function text(
  post: MailContext,
  { id, user_id, client_id }: Row<'invoices'>,
  work: Work,
): Promise<boolean> {
  try {
    await sendClientSms(post, await textingBusiness(post, user_id), {
      client_id: client_id!,
      template: 'invoice_send',
      invoice_id: id,
      send_after: new Date(Date.now() + 5000).toISOString(),
      // `created_at` allows a new text for an invoice whose first text was cancelled.
      idempotency_key: `collected-${id}-${work.created_at}`,
    });
    return true;
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    return MAY_HAVE_GONE.includes(error.code);
  }
}
