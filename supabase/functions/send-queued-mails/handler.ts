import type { Handler } from '../_shared/answer.ts';
import { serverClient } from '../_shared/clients.ts';
import { type Post, sendClientMail } from '../_shared/mail/clientMail.ts';
import { letterOf, paragraph } from '../_shared/mail/letter.ts';
import { ownWordsNotice } from '../_shared/mail/notices.ts';
import type { MailOutcome } from '../_shared/mail/service.ts';
import { requireOwnServer } from '../_shared/scheduled.ts';
import { type QueuedMail, upToDate } from './queuedMail.ts';

/** A run ends before the next minute's begins. */
const MOST_MS = 45_000;

/** Each minute, sends the mails that wait. A mail's id is its key, so a second try makes no second mail. */
export const handler: Handler = async (request, env) => {
  await requireOwnServer(request, env);
  const post = { server: serverClient(env), env };
  const end = Date.now() + MOST_MS;
  let sent = 0;
  // One after another: the mail service takes only a few a second.
  while (Date.now() < end) {
    const claimed: QueuedMail | null = (await post.server.rpc('claim_queued_mail').throwOnError()).data;
    if (!claimed) break;
    const mail = await upToDate(post, claimed);
    if (!mail) continue;
    const outcome = await send(post, mail);
    await note(post, mail, outcome);
    if (outcome.fate === 'sent') sent += 1;
    else if (outcome.fate === 'failed' && outcome.isBusy) break;
  }
  return Response.json({ success: true, sent });
};

function send(post: Post, mail: QueuedMail): Promise<MailOutcome> {
  const { id, business, recipient } = mail;
  const { subject, body } =
    mail.subject === null ? ownWordsNotice(mail, mail.body) : { subject: mail.subject, body: mail.body };
  const letter = letterOf(body.split('\n\n').map(paragraph));
  return sendClientMail(post, { business, to: recipient, subject, ...letter, key: id, mailId: id });
}

async function note({ server }: Post, { id, was_tried }: QueuedMail, outcome: MailOutcome): Promise<void> {
  // It stays queued. A refusal now says nothing about the earlier try.
  if (outcome.fate === 'unknown' || (outcome.fate === 'failed' && was_tried)) return;
  if (outcome.fate === 'failed' && outcome.isBusy) {
    await server.rpc('set_mail_tried', { p_mail_id: id, p_at: null }).throwOnError();
    return;
  }
  const p_message_id = outcome.fate === 'sent' ? outcome.messageId : null;
  await server
    .rpc('record_client_mail', { p_mail_id: id, p_message_id, p_status: outcome.fate })
    .throwOnError();
}
