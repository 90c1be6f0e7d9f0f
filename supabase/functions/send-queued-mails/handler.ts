import type { Handler } from '../_shared/answer.ts';
import { serverClient } from '../_shared/clients.ts';
import type { Post } from '../_shared/mail/clientMail.ts';
import type { MailOutcome } from '../_shared/mail/service.ts';
import { sendWaitingMail } from '../_shared/mail/waitingMail.ts';
import { requireOwnServer } from '../_shared/scheduled.ts';
import { type QueuedMail, upToDate } from './queuedMail.ts';

/** The last round and its tries may take 20 s more, and end before the next minute's run begins. */
const MOST_MS = 40_000;
const AT_ONCE = 50;

/** Each minute, sends the mails that wait, each business's in order. */
export const handler: Handler = async (request, env) => {
  await requireOwnServer(request, env);
  const post = { server: serverClient(env), env };
  const end = Date.now() + MOST_MS;
  let sent = 0;
  let isOurServiceOut = false;
  /** Businesses whose own mailbox turned a mail down meanwhile. */
  const held: string[] = [];
  // One goes ahead, so that an outage is met by few.
  for (let p_most = 1; Date.now() < end; p_most = AT_ONCE) {
    const claim = post.server.rpc('claim_queued_mails', {
      p_most,
      p_from_mailboxes: isOurServiceOut,
      p_without: held,
    });
    const mails: QueuedMail[] = (await claim.throwOnError()).data;
    if (!mails.length) break;
    const outcomes = await sendAll(post, mails);
    const taken = outcomes.filter((outcome) => outcome?.fate === 'sent');
    sent += taken.length;
    const refused = mails.filter((_mail, place) => isBusy(outcomes[place]));
    if (isOurServiceOut) held.push(...refused.map(({ business }) => business.id));
    // That can last: meanwhile the owners' own mailboxes go on.
    isOurServiceOut ||= refused.length > 0 && !taken.length;
  }
  return Response.json({ success: true, sent });
};

const isBusy = (outcome: MailOutcome | null | undefined) => outcome?.fate === 'failed' && outcome.isBusy;

/** What became of each. One that fails doesn't hold up the others. */
const sendAll = (post: Post, mails: QueuedMail[]) =>
  Promise.all(
    mails.map(async (claimed) => {
      try {
        const mail = await upToDate(post, claimed);
        return mail && (await sendWaitingMail(post, mail));
      } catch (error) {
        console.error(`Mail ${claimed.id} has to wait: ${(error as Error).message}`);
      }
    }),
  );
