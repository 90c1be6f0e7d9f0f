import type { SupabaseClient } from '@supabase/supabase-js';
import { z } from 'zod';
import type { Env } from './answer.ts';
import { postJson } from './postJson.ts';
import type { PushLanguage } from './pushTexts.ts';

export interface Push {
  /** Chooses the receiver's switch, if it has one, and the buttons that the phone shows on the notice. */
  category: string;
  /** Tells the phone where a tap leads: see `src/messaging/push/destination.ts`. */
  data: Record<string, unknown>;
  wordsIn: (language: PushLanguage) => { title: string; body: string };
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
  person: Record<Switch | 'push_enabled', boolean> & { push_token: string; language: PushLanguage | null };
}

/** What the push service says of a notice: at once in a ticket, and later, when it knows more, in a receipt. */
export const PushFate = z.object({
  status: z.enum(['ok', 'error']),
  details: z.object({ error: z.string().optional() }).optional(),
});
const Ticket = PushFate.extend({ id: z.string().optional() });

/** A notice holds 4 KB in all, and a phone shows only its first lines. */
const MOST_LETTERS = 400;

const MINUTE_MS = 60_000;
/** A notice that the push service is too busy for is offered again each minute. After so long it is old news. */
const OFFERED_MS = 5 * MINUTE_MS;
/** The service forgets a receipt after a day. */
const RECEIPT_AFTER_MS = 30 * MINUTE_MS;

export interface Pushing {
  server: SupabaseClient;
  env: Env;
}

/**
 * Sends a notice to a person's phone, if they have one and want it. The caller checks who may tell whom.
 * Answers whether the push service took it. Never throws: a lost notice must not fail the work that caused it.
 * `since` is when it was first offered.
 */
export async function sendPush(
  { server, env }: Pushing,
  userId: string,
  { category, data, wordsIn }: Push,
  since = new Date(),
): Promise<boolean> {
  try {
    const phone = env('PUSH_URL') ? await phoneOf(server, userId) : null;
    if (!phone?.person.push_enabled || !phone.person[SWITCHES.get(category) ?? 'push_enabled']) return false;

    const { language, push_token } = phone.person;
    const notice = { category, data, ...wordsIn(language ?? 'en') };
    const ticket = await ticketFor(env, phone.token, notice);
    const row = { user_id: userId, push_token };
    if (ticket.status === 'ok') {
      await follow(server, { ...row, ticket_id: ticket.id }, RECEIPT_AFTER_MS);
    } else if (ticket.status === 'busy' && Date.now() - since.getTime() < OFFERED_MS) {
      await follow(server, { ...row, notice, created_at: since }, MINUTE_MS);
    } else {
      await noteFailure(server, row, ticket);
    }
    return ticket.status === 'ok';
  } catch (error) {
    console.error(`A notice was lost: ${(error as Error).message}`);
    return false;
  }
}

/** `send-notices` takes it up again after that time. */
async function follow(server: SupabaseClient, push: object, afterMs: number): Promise<void> {
  const due_at = new Date(Date.now() + afterMs);
  await server
    .from('pushes')
    .insert({ ...push, due_at })
    .throwOnError();
}

/** `push_token` names the phone that the notice was for, as `profiles` has it. */
export async function noteFailure(
  server: SupabaseClient,
  { user_id, push_token }: { user_id: string; push_token: string },
  { status, details }: { status: string; details?: { error?: string } },
): Promise<void> {
  if (details?.error === 'DeviceNotRegistered') {
    // The app was removed. Another phone may have registered since, and stays.
    const forget = server.from('profiles').update({ push_token: null });
    await forget.match({ id: user_id, push_token }).throwOnError();
  } else {
    console.error(`The push service didn't deliver a notice: ${details?.error ?? status}`);
  }
}

async function phoneOf(server: SupabaseClient, userId: string): Promise<Phone | null> {
  const person = ['push_token', 'push_enabled', 'language', ...SWITCHES.values()].join();
  const read = server.from('push_tokens').select(`token, person:profiles(${person})`).eq('user_id', userId);
  return (await read.maybeSingle<Phone>().throwOnError()).data;
}

interface Notice extends Pick<Push, 'category' | 'data'> {
  title: string;
  body: string;
}

async function ticketFor(env: Env, to: string, { category, data, title, body }: Notice) {
  const message = {
    to,
    title: shortened(title),
    body: shortened(body),
    data,
    categoryId: category,
    channelId: 'default',
    sound: 'default',
    // Else a sleeping Android phone gets it when it next wakes.
    priority: 'high',
  };
  try {
    const answer = await postJson(`${env('PUSH_URL')}/--/api/v2/push/send`, message, env('PUSH_KEY'));
    return z.object({ data: Ticket }).parse(await answer.json()).data;
  } catch (error) {
    const { status = 0 } = error as { status?: number };
    if (status === 429 || status >= 500) return { status: 'busy' as const };
    throw error;
  }
}

function shortened(text: string): string {
  const letters = Array.from(text);
  return letters.length > MOST_LETTERS ? `${letters.slice(0, MOST_LETTERS).join('')}…` : text;
}
