import type { Handler } from '../_shared/answer.ts';
import { serverClient } from '../_shared/clients.ts';
import { sendWaitingMail } from '../_shared/mail/waitingMail.ts';
import { requireOwnServer } from '../_shared/scheduled.ts';
import { type QueuedMail, upToDate } from './queuedMail.ts';

/** A run ends before the next minute's begins. */
const MOST_MS = 45_000;

/** Each minute, sends the mails that wait. */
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
    const outcome = await sendWaitingMail(post, mail);
    if (outcome.fate === 'sent') sent += 1;
    else if (outcome.fate === 'failed' && outcome.isBusy) break;
  }
  return Response.json({ success: true, sent });
};
