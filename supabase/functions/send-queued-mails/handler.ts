import { setTimeout as sleep } from 'node:timers/promises';
import type { Handler } from '../_shared/answer.ts';
import { serverClient } from '../_shared/clients.ts';
import type { Post } from '../_shared/mail/clientMail.ts';
import type { MailOutcome } from '../_shared/mail/service.ts';
import { sendWaitingMail } from '../_shared/mail/waitingMail.ts';
import { requireOwnServer } from '../_shared/scheduled.ts';
import { type QueuedMail, upToDate } from './queuedMail.ts';

/** The last round and its tries may take 20 s more, and end before the next minute's run begins. */
const MOST_MS = 40_000;
const ROUND_S = 5;

/** Each minute, sends the mails that wait: as many a second as the mail service allows, each business's in order. */
export const handler: Handler = async (request, env) => {
  await requireOwnServer(request, env);
  const post = { server: serverClient(env), env };
  const end = Date.now() + MOST_MS;
  let sent = 0;
  // Its answers tell how many it allows. Until then they go one after another.
  let perSecond: number | undefined;
  let isOurServiceOut = false;
  /** Businesses whose own mailbox turned a mail down meanwhile. */
  const held: string[] = [];
  while (Date.now() < end) {
    const p_most = perSecond ? perSecond * ROUND_S : 1;
    const claim = post.server.rpc('claim_queued_mails', {
      p_most,
      p_from_mailboxes: isOurServiceOut,
      p_without: held,
    });
    const mails: QueuedMail[] = (await claim.throwOnError()).data;
    if (!mails.length) break;
    const outcomes = await sendAll(post, mails, perSecond ? 1000 / perSecond : 0);
    const taken = outcomes.filter((outcome) => outcome?.fate === 'sent');
    sent += taken.length;
    perSecond = taken.findLast((outcome) => outcome.perSecond)?.perSecond ?? perSecond;
    const refused = mails.filter((_mail, place) => isBusy(outcomes[place]));
    if (refused.length) {
      if (isOurServiceOut) held.push(...refused.map(({ business }) => business.id));
      // That can last: meanwhile the owners' own mailboxes go on.
      isOurServiceOut ||= !taken.length;
      // What others send, such as reminders and a member's invoice, counts too.
      perSecond = perSecond && Math.ceil(perSecond / 2);
    }
  }
  return Response.json({ success: true, sent });
};

const isBusy = (outcome: MailOutcome | null | undefined) => outcome?.fate === 'failed' && outcome.isBusy;

/** What became of each. One that fails doesn't hold up the others. */
const sendAll = (post: Post, mails: QueuedMail[], pauseMs: number) =>
  Promise.all(
    mails.map(async (claimed, place) => {
      await sleep(place * pauseMs);
      try {
        const mail = await upToDate(post, claimed);
        return mail && (await sendWaitingMail(post, mail));
      } catch (error) {
        console.error(`Mail ${claimed.id} has to wait: ${(error as Error).message}`);
      }
    }),
  );
