import type { Env } from '../answer.ts';
import type { Row } from '../database.ts';
import { seal, unseal } from '../sealed.ts';
import type { MailContext } from './clientMail.ts';
import {
  GrantRefused,
  handOver,
  type HandOver,
  isAccessLost,
  isOffered,
  type MailboxKeys,
  refreshed,
} from './mailboxProvider.ts';
import type { Fate } from './mailOnce.ts';
import { type Attachment, mimeOf } from './mime.ts';
import type { Mail } from './service.ts';

/** A row of `mailbox_senders`. */
export type Mailbox = Row<'mailbox_senders'>;

type MailboxId = Pick<Mailbox, 'user_id' | 'kind'>;

const purposeOf = ({ user_id, kind }: MailboxId) => `${kind} keys of ${user_id}`;

export const sealedKeys = (env: Env, id: MailboxId, keys: MailboxKeys): Promise<string> =>
  seal(env, purposeOf(id), keys);

/** Undefined once MAILBOX_KEY has been replaced. */
export const openedKeys = async (env: Env, mailbox: Mailbox): Promise<MailboxKeys | undefined> =>
  (await unseal(env, purposeOf(mailbox), mailbox.keys)) as MailboxKeys | undefined;

/** The mailbox that the app names as the business's sender, also while it must be connected again. */
export async function ownMailboxOf(
  { server, env }: MailContext,
  user_id: string,
): Promise<Mailbox | undefined> {
  const read = server.from('mailbox_senders').select().match({ user_id }).order('kind');
  const mailboxes: Mailbox[] = (await read.throwOnError()).data;
  return mailboxes.find(({ kind }) => isOffered(env, kind));
}

/**
 * Sometimes a mailbox doesn't say whether it has sent a mail. We can't repeat that mail, so it may be lost. For this
 * long afterwards, mails are sent from our address instead, so that no more are lost.
 */
const REST_MS = 30 * 60_000;
const isResting = ({ doubted_at }: Mailbox) => !!doubted_at && Date.now() - Date.parse(doubted_at) < REST_MS;

/**
 * Sends a mail through the owner's mailbox. If the mailbox no longer lets us send mails, its `status` becomes
 * "needs_reconnect". Never throws.
 */
export async function sendThrough(
  post: MailContext,
  mailbox: Mailbox,
  mail: Mail,
  pdfUrl?: string,
): Promise<Fate> {
  if (mailbox.status !== 'active' || isResting(mailbox)) return 'refused';
  const { kind, user_id, created_at } = mailbox;
  const { server, env } = post;

  async function note(columns: Partial<Mailbox>): Promise<void> {
    // Matches no row if the owner has reconnected the mailbox meanwhile.
    const row = server.from('mailbox_senders').update(columns).match({ user_id, kind, created_at });
    const { error } = await row;
    if (error) console.error(`A mailbox could not be updated: ${error.message}`);
  }

  async function keysNow(known: MailboxKeys | undefined): Promise<MailboxKeys> {
    if (!known) throw new GrantRefused('invalid_grant');
    if (known.until > Date.now()) return known;
    const keys = await refreshed(env, kind, known);
    await note({ keys: await sealedKeys(env, mailbox, keys) });
    return keys;
  }

  const mime = mimeOf(mail, mailbox.email, pdfUrl ? await pdfFrom(pdfUrl) : []);
  let result: HandOver;
  try {
    const keys = await keysNow(await openedKeys(env, mailbox));
    result = await handOver(env, kind, keys, mime);
    if (result === 'unauthorized') {
      result = await handOver(env, kind, await keysNow({ ...keys, until: 0 }), mime);
    }
  } catch (error) {
    console.warn(`No access to a ${kind} mailbox: ${(error as Error).message}`);
    result = isAccessLost(error) ? 'blocked' : 'refused';
  }

  if (result === 'sent') await note({ last_used_at: new Date().toISOString() });
  if (result === 'unknown') await note({ doubted_at: new Date().toISOString() });
  if (result === 'blocked' || result === 'unauthorized') await note({ status: 'needs_reconnect' });
  return result === 'sent' || result === 'unknown' ? result : 'refused';
}

const PDF_MS = 5000;

/** If this fails, the mail goes without the PDF: its text says the same. */
async function pdfFrom(url: string): Promise<Attachment[]> {
  try {
    const response = await fetch(url, { signal: AbortSignal.timeout(PDF_MS) });
    const name = /filename="([\w.-]+)"/.exec(response.headers.get('content-disposition') ?? '')?.[1];
    if (!response.ok || !name) throw new Error();
    return [{ name, type: 'application/pdf', bytes: new Uint8Array(await response.arrayBuffer()) }];
  } catch (error) {
    // Doesn't log the error's message, which may contain the link.
    console.error(`A mail goes without its PDF: ${(error as Error).name}`);
    return [];
  }
}
