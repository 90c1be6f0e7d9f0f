import type { MailContext } from '../_shared/mail/clientMail.ts';
import { hasToWait } from '../_shared/mail/service.ts';
import { sendWaitingMail } from '../_shared/mail/waitingMail.ts';
import { scheduled } from '../_shared/scheduled.ts';
import { workThrough } from '../_shared/turns.ts';
import { type QueuedMail, renewMail } from './queuedMail.ts';

const QUEUE = { kind: 'mail', atOnce: 50 };

/** Sends the waiting mails each minute, one after the other for each business. */
export const handler = scheduled(async (run) => {
  /** Businesses of which a mail couldn't be sent in this run. */
  const held: string[] = [];
  // An outage of our mail service can last. Meanwhile, mails from the owners' own mailboxes are still sent.
  const claim = async (p_most: number, p_from_mailboxes: boolean): Promise<QueuedMail[]> => {
    const wanted = { p_most, p_from_mailboxes, p_without: p_from_mailboxes ? held : [] };
    return (await run.server.rpc('claim_queued_mails', wanted).throwOnError()).data;
  };
  await workThrough(run, QUEUE, claim, async (mail) => {
    const hasAnswered = await send(run, mail);
    if (hasAnswered === false) held.push(mail.business.id);
    return hasAnswered;
  });
});

/** Returns whether the mail service answered, or nothing if it wasn't asked. */
async function send(post: MailContext, claimed: QueuedMail): Promise<boolean | void> {
  try {
    const mail = await renewMail(post, claimed);
    if (mail) return !hasToWait(await sendWaitingMail(post, mail));
  } catch (error) {
    console.error(`Mail ${claimed.id} has to wait: ${(error as Error).message}`);
  }
}
