import type { Env } from '../answer.ts';
import type { Server } from '../clients.ts';
import { logoUrlOf } from '../documents/logo.ts';
import { type Business, businessNameOf } from '../documents/records.ts';
import { usableAddress } from '../emailAddress.ts';
import { limit } from '../limits.ts';
import { letterPaper } from './letter.ts';
import { sendOnce } from './mailOnce.ts';
import { ownMailboxOf, sendThrough } from './ownMailbox.ts';
import { type Mail, type MailOutcome, sendMail } from './service.ts';

/** What code needs to send a mail, in a request or in a scheduled run. */
export interface MailContext {
  server: Server;
  env: Env;
}

export interface ClientMail extends Pick<Mail, 'to' | 'subject' | 'text' | 'mailId' | 'unsubscribeUrl'> {
  business: Pick<Business, 'id' | 'business_name' | 'full_name' | 'email' | 'logo_url'>;
  /** `letterPaper` adds the page around this. */
  html: string;
  cc?: string | null;
  /** Within a day, only one mail is sent for each key. */
  key: string;
  /** Only documents have the business's logo: spam filters treat a short mail with a picture as an advertisement. */
  hasLogo?: boolean;
  /** The address of the PDF that the owner's own mailbox attaches. */
  pdfUrl?: string;
}

/** Every e-mail from a business to a client goes through here. Never throws. */
export const sendClientMail = (post: MailContext, letter: ClientMail): Promise<MailOutcome> =>
  sendWithinLimit(post.server, letter.business.id, [letter.to, usableAddress(letter.cc)], () =>
    handOver(post, letter),
  );

/**
 * Sends a mail, unless the business has reached today's limit: then the outcome is that of a busy mail service.
 * `clients` are the addresses that get the mail.
 */
export async function sendWithinLimit(
  server: Server,
  p_business_id: string,
  clients: (string | undefined)[],
  send: () => Promise<MailOutcome>,
): Promise<MailOutcome> {
  const { data: hit } = await server.rpc('count_client_mail', { p_business_id, p_addresses: clients });
  if (!hit) return { fate: 'failed', isBusy: true };
  const outcome = await send();
  // If the mail is tried again, it is counted then.
  if (outcome.fate !== 'sent') await server.rpc('take_back_client_mail', { p_hit: hit });
  return outcome;
}

/**
 * Sends a mail in the business's name, with replies to the business. Tries the owner's connected mailbox first, and our
 * address only if the mailbox surely didn't send the mail.
 */
async function handOver(post: MailContext, letter: ClientMail): Promise<MailOutcome> {
  const { business, key, cc, hasLogo, pdfUrl, ...words } = letter;
  const copy = usableAddress(cc);
  const senderName = businessNameOf(business);
  const mail: Mail = {
    ...words,
    html: letterPaper(words.html, senderName, hasLogo ? logoUrlOf(post.server, business) : null),
    senderName,
    replyTo: usableAddress(business.email),
    cc: copy?.toLowerCase() === words.to.toLowerCase() ? undefined : copy,
  };
  try {
    const to = usableAddress(mail.to);
    const mailbox = to && (await ownMailboxOf(post, business.id));
    if (mailbox) {
      const send = () => sendThrough(post, mailbox, { ...mail, to }, pdfUrl);
      const fate = await sendOnce(post.server, business.id, key, send);
      if (fate === 'unknown') return { fate, isFinal: true };
      // The mail service's later reports refer to a mail by its `messageId`. A mailbox's provider sends no such
      // reports, so our own key can serve as the id.
      if (fate === 'sent') return { fate, messageId: key };
    }
  } catch (error) {
    console.error(`A mail was not sent: ${(error as Error).message}`);
    return { fate: 'failed', isBusy: true };
  }
  return sendMail(post.env, mail, key);
}

/** Limits mails that members send one by one, as all businesses share the reputation of our address. */
export const limitMailsOf = (server: Server, businessId: string) =>
  limit(server, { kind: 'client_mail', subject: businessId, most: 300, minutes: 60 });

/**
 * Limits mails that can go to all clients, such as notices of visits. Newsletters have their own limit, in
 * `queue_own_words_mails`.
 */
export async function limitQueuedMails(server: Server, businessIds: string[], times: number) {
  for (const subject of businessIds)
    await limit(server, { kind: 'queued_mail', subject, times, most: 5000, minutes: 24 * 60 });
}
