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

const Answer = z.object({
  data: z.object({
    status: z.enum(['ok', 'error']),
    details: z.object({ error: z.string().optional() }).optional(),
  }),
});

/** A notice holds 4 KB in all, and a phone shows only its first lines. */
const MOST_LETTERS = 400;

/**
 * Sends a notice to a person's phone, if they have one and want it. The caller checks who may tell whom.
 * Answers whether the push service took it. Never throws: a lost notice must not fail the work that caused it.
 */
export async function sendPush(
  { server, env }: { server: SupabaseClient; env: Env },
  userId: string,
  push: Push,
): Promise<boolean> {
  try {
    const phone = env('PUSH_URL') ? await phoneOf(server, userId) : null;
    if (!phone?.person.push_enabled || !phone.person[SWITCHES.get(push.category) ?? 'push_enabled'])
      return false;

    const { status, details } = await ticketFor(env, phone, push);
    if (details?.error === 'DeviceNotRegistered') {
      // The app was removed. Another phone may have registered since, and stays.
      const forget = server.from('profiles').update({ push_token: null });
      await forget.match({ id: userId, push_token: phone.person.push_token }).throwOnError();
    } else if (status === 'error') {
      console.error(`The push service refused a notice: ${details?.error}`);
    }
    return status === 'ok';
  } catch (error) {
    console.error(`A notice was lost: ${(error as Error).message}`);
    return false;
  }
}

async function phoneOf(server: SupabaseClient, userId: string): Promise<Phone | null> {
  const person = ['push_token', 'push_enabled', 'language', ...SWITCHES.values()].join();
  const read = server.from('push_tokens').select(`token, person:profiles(${person})`).eq('user_id', userId);
  return (await read.maybeSingle<Phone>().throwOnError()).data;
}

async function ticketFor(env: Env, { token, person }: Phone, { category, data, wordsIn }: Push) {
  const { title, body } = wordsIn(person.language ?? 'en');
  const message = {
    to: token,
    title: shortened(title),
    body: shortened(body),
    data,
    categoryId: category,
    channelId: 'default',
    sound: 'default',
    // Else a sleeping Android phone gets it when it next wakes.
    priority: 'high',
  };
  const response = await postJson(`${env('PUSH_URL')}/--/api/v2/push/send`, message, env('PUSH_KEY'));
  return Answer.parse(await response.json()).data;
}

function shortened(text: string): string {
  const letters = Array.from(text);
  return letters.length > MOST_LETTERS ? `${letters.slice(0, MOST_LETTERS).join('')}…` : text;
}
