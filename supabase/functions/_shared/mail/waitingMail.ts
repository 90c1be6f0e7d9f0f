import { wordsIn } from '../contracts/text.ts';
import type { Business } from '../documents/records.ts';
import { type ClientMail, type MailContext, sendClientMail } from './clientMail.ts';
import { letterOf, paragraph } from './letter.ts';
import { ownWordsNotice } from './notices.ts';
import type { MailOutcome } from './service.ts';
import { unsubscribePageOf, unsubscribeUrlOf } from './unsubscribing.ts';

/** A mail of `email_queue` that `send-queued-mails` sends if nobody else does. */
export interface WaitingMail {
  id: string;
  recipient: string;
  /** Empty for a message that a member typed: `ownWordsNotice` adds the subject, the greeting and the signature. */
  subject: string;
  /** Only for messages that a member typed: readers can unsubscribe from them. */
  unsubscribe_id?: string | null;
  body: string;
  /** The mail's HTML, if it isn't plain paragraphs. */
  html?: string;
  cc?: string | null;
  was_tried: boolean;
  /** The language of a mail about a contract. All others are in English. */
  language?: string | null;
  client_name: string;
  business: ClientMail['business'] & Partial<Pick<Business, 'country' | 'home_address'>>;
}

/** Sends a waiting mail and records the outcome. Its id is its key, so a second try sends no second mail. */
export async function sendWaitingMail(post: MailContext, mail: WaitingMail): Promise<MailOutcome> {
  const { id, business, recipient, unsubscribe_id: link } = mail;
  const { subject, body } = link ? ownWordsNotice(mail, mail.body, unsubscribePageOf(post.env, link)) : mail;
  const plain = letterOf(body.split('\n\n').map(paragraph), wordsIn(mail.language)('en', 'es'));
  const outcome = await sendClientMail(post, {
    business,
    to: recipient,
    cc: mail.cc,
    subject,
    text: body,
    html: mail.html ?? plain.html,
    hasLogo: !!mail.html,
    key: id,
    mailId: id,
    unsubscribeUrl: link ? unsubscribeUrlOf(post.env, link) : undefined,
  });
  await note(post, mail, outcome);
  return outcome;
}

async function note(
  { server }: MailContext,
  { id, was_tried }: WaitingMail,
  outcome: MailOutcome,
): Promise<void> {
  // This try or an earlier one may have sent the mail, but we don't know. So the mail stays queued for another try. If
  // it was sent, the next try doesn't send it again.
  if (outcome.fate === 'unknown' && !outcome.isFinal) return;
  if (outcome.fate === 'failed' && was_tried) return;
  if (outcome.fate === 'failed' && outcome.isBusy) {
    await server.from('email_queue').update({ tried_at: null }).eq('id', id).throwOnError();
    return;
  }
  // Without a message id, the mail counts as failed, even if it may have been sent. So the business sees it, and can
  // repeat it.
  const p_message_id = outcome.fate === 'sent' ? outcome.messageId : null;
  await server
    .rpc('record_client_mail', { p_mail_id: id, p_message_id, p_status: outcome.fate })
    .throwOnError();
}
