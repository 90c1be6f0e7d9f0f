import { z } from 'zod';
import type { Env } from './answer.ts';
import type { Server } from './clients.ts';
import type { Row } from './database.ts';
import { postJson } from './postJson.ts';
import type { Language } from './language.ts';
import { storable } from './storable.ts';
import { NoAnswer } from './turns.ts';

export interface Push {
  /** Decides which of the receiver's switches applies, and which buttons the phone shows on the notice. */
  category: string;
  /** Tells the phone where a tap leads: see `src/messaging/push/destination.ts`. */
  data: Record<string, unknown>;
  wordsIn: (language: Language) => { title: string; body: string };
}

type Switch = 'notify_crew_alerts' | 'notify_payment_reminders' | 'notify_updates';

/** For any other category `push_enabled` alone decides. */
const SWITCHES = new Map<string, Switch>([
  ['crew', 'notify_crew_alerts'],
  ['invoice', 'notify_payment_reminders'],
  ['updates', 'notify_updates'],
]);

interface Phone {
  token: string;
  person: Pick<Row<'profiles'>, Switch | 'push_enabled' | 'push_token' | 'language'> & { push_token: string };
}

/** What the push service says of a notice: at once in a ticket, and later, when it knows more, in a receipt. */
export const PushFate = z.object({
  status: z.enum(['ok', 'error']),
  details: z.object({ error: z.string().optional() }).optional(),
});
const Answer = z
  .object({ data: PushFate.extend({ id: z.string().optional() }) })
  // An unreadable answer counts as success: the service took the notice, and the phone must not sound again.
  .catch({ data: { status: 'ok' } });

/** A notice holds 4 KB in all, and a phone shows only its first lines. */
const MOST_LETTERS = 400;

export interface Pushing {
  server: Server;
  env: Env;
}

/**
 * Sends a notice to a user's phone, if they have one and want it. The caller checks who may notify whom. Returns
 * whether the push service took the notice; while it is down, `send-notices` sends the notice later. Never throws: a
 * lost notice must not fail the work that caused it. If a call may be repeated, pass an `id`.
 */
export async function sendPush(
  pushing: Pushing,
  user_id: string,
  push: Push,
  id: string = crypto.randomUUID(),
): Promise<boolean> {
  try {
    return await sendPushOrThrow(pushing, { id, user_id }, push);
  } catch (error) {
    console.warn(`A notice has to wait: ${(error as Error).message}`);
    const { category, data, wordsIn } = push;
    const facts = storable({ category, data, en: wordsIn('en'), es: wordsIn('es') });
    const notice = { id, user_id, kind: 'push', about: id, facts };
    const { error: loss } = await pushing.server.from('notices').upsert(notice, { ignoreDuplicates: true });
    if (loss) console.error(`A notice was lost: ${loss.message}`);
    return false;
  }
}

/**
 * Like `sendPush`, but throws instead of storing the notice for later. After an error, call it again with the same
 * `id`: a phone shows each id once.
 */
export async function sendPushOrThrow(
  { server, env }: Pushing,
  { id, user_id }: { id: string; user_id: string },
  { category, data, wordsIn }: Push,
): Promise<boolean> {
  const phone = env('PUSH_URL') ? await phoneOf(server, user_id) : null;
  if (!phone?.person.push_enabled || !phone.person[SWITCHES.get(category) ?? 'push_enabled']) return false;

  const { language, push_token } = phone.person;
  const notice = { id, category, data, ...wordsIn(language ?? 'en') };
  const ticket = await ticketFor(env, phone.token, notice);
  if (ticket.status === 'error') {
    await noteFailure(server, { user_id, push_token }, ticket);
    return false;
  }
  const { error } = await server.from('pushes').insert({ user_id, push_token, ticket_id: ticket.id });
  // `send-notices` reads the table `pushes` to ask later whether notices arrived. Without a row there, this notice
  // can't tell us that the app was removed from the phone.
  if (error) console.error(`What becomes of a notice will not be known: ${error.message}`);
  return true;
}

/** `push_token` is the one that `profiles` had when the notice was sent. */
export async function noteFailure(
  server: Server,
  { user_id, push_token }: { user_id: string; push_token: string },
  { details }: z.output<typeof PushFate>,
): Promise<void> {
  if (details?.error === 'DeviceNotRegistered') {
    // The app was removed from this phone. If another phone has registered since, its token stays.
    const forget = server.from('profiles').update({ push_token: null });
    await forget.match({ id: user_id, push_token }).throwOnError();
  } else {
    console.error(`The push service didn't deliver a notice: ${details?.error}`);
  }
}

async function phoneOf(server: Server, userId: string): Promise<Phone | null> {
  const person = ['push_token', 'push_enabled', 'language', ...SWITCHES.values()].join();
  const read = server.from('push_tokens').select(`token, person:profiles(${person})`).eq('user_id', userId);
  return (await read.maybeSingle<Phone>().throwOnError()).data;
}

interface Notice extends Pick<Push, 'category' | 'data'> {
  id: string;
  title: string;
  body: string;
}

async function ticketFor(env: Env, to: string, notice: Notice): Promise<z.output<typeof Answer>['data']> {
  const { id, category, data, title, body } = notice;
  const message = {
    to,
    title: shortened(title),
    body: shortened(body),
    data,
    categoryId: category,
    channelId: 'default',
    sound: 'default',
    // Otherwise a sleeping Android phone gets it only when it wakes.
    priority: 'high',
    // A notice replaces an earlier one with the same id: iPhones compare `collapseId`, Android `tag`.
    collapseId: id,
    tag: id,
  };
  try {
    const answer = await postJson(`${env('PUSH_URL')}/--/api/v2/push/send`, message, env('PUSH_KEY'));
    return Answer.parse(await answer.json().catch(() => null)).data;
  } catch (error) {
    if ((error as { status?: number }).status !== 400) throw new NoAnswer((error as Error).message);
    return { status: 'error', details: { error: `it can't read one of ${category}` } };
  }
}

function shortened(text: string): string {
  const letters = Array.from(text);
  return letters.length > MOST_LETTERS ? `${letters.slice(0, MOST_LETTERS).join('')}…` : text;
}
