import type { MailContext } from '../_shared/mail/clientMail.ts';
import { hasToWait } from '../_shared/mail/service.ts';
import { sendWaitingMail } from '../_shared/mail/waitingMail.ts';
import { scheduled } from '../_shared/scheduled.ts';
import { type QueuedMail, renewMail } from './queuedMail.ts';

const AT_ONCE = 50;

/** Sends the waiting mails each minute, one after the other for each business. */
export const handler = scheduled(async (run) => {
  let isOurServiceOut = false;
  /** Businesses whose own mailbox has failed to send a mail in this run. */
  const held: string[] = [];
  // Starts with a single mail, so that an outage affects few.
  for (let p_most = 1; run.hasRoom(); p_most = AT_ONCE) {
    const claim = run.server.rpc('claim_queued_mails', {
      p_most,
      p_from_mailboxes: isOurServiceOut,
      p_without: held,
    });
    const mails: QueuedMail[] = (await claim.throwOnError()).data;
    if (!mails.length) break;
    const outcomes = await sendAll(run, mails);
    const isAnySent = outcomes.some((outcome) => outcome?.fate === 'sent');
    const waiting = mails.filter((_mail, place) => outcomes[place] && hasToWait(outcomes[place]));
    if (isOurServiceOut) held.push(...waiting.map(({ business }) => business.id));
    // An outage of our mail service can last. Meanwhile, mails from the owners' own mailboxes are still sent.
    isOurServiceOut ||= waiting.length > 0 && !isAnySent;
    if (isAnySent || isOurServiceOut)
      await run.server.rpc('note_queue', { p_name: 'mail', p_is_held_up: isOurServiceOut });
  }
});

/** The outcome of each mail. One that fails doesn't hold up the others. */
const sendAll = (post: MailContext, mails: QueuedMail[]) =>
  Promise.all(
    mails.map(async (claimed) => {
      try {
        const mail = await renewMail(post, claimed);
        return mail && (await sendWaitingMail(post, mail));
      } catch (error) {
        console.error(`Mail ${claimed.id} has to wait: ${(error as Error).message}`);
      }
    }),
  );
