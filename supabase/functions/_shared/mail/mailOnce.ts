import { setTimeout as sleep } from 'node:timers/promises';
import type { Server } from '../clients.ts';
import { fingerprintOf } from '../fingerprint.ts';

/** "refused": the mail was not sent. "unknown": it may have been sent. */
export type Fate = 'sent' | 'refused' | 'unknown';

/** Longer than the sending of one mail usually takes. */
const MOST_MS = 25_000;
const LOOK_MS = 500;

/**
 * Sends a mail through a mailbox, once for each key. Mailboxes don't know our keys, so the mail is recorded first. A
 * second call, even at the same time, returns the first one's result. A call that throws has sent nothing.
 */
export async function sendOnce(
  server: Server,
  user_id: string,
  key: string,
  send: () => Promise<Fate>,
): Promise<Fate> {
  const notes = () => server.from('request_answers');
  const kind = 'mailbox_mail';
  const note = { user_id, kind, request_id: fingerprintOf(key).slice(0, 32) };

  async function earlierFate(): Promise<Fate | null> {
    const dayAgo = new Date(Date.now() - 24 * 3600_000).toISOString();
    await notes().delete().match({ user_id, kind }).lt('created_at', dayAgo).throwOnError();
    const add = notes().upsert({ ...note, request: {} }, { ignoreDuplicates: true });
    if ((await add.select('kind').throwOnError()).data.length) return null;

    for (;;) {
      const { data } = await notes().select('answer, created_at').match(note).single().throwOnError();
      if (data.answer) return data.answer.fate;
      if (Date.now() - Date.parse(data.created_at) > MOST_MS) return 'unknown';
      await sleep(LOOK_MS);
    }
  }

  const earlier = await earlierFate();
  if (earlier) return earlier;
  const fate = await send();
  const { error } = await notes().update({ answer: { fate } }).match(note);
  if (error) console.error(`The fate of a mail could not be noted: ${error.message}`);
  return fate;
}
