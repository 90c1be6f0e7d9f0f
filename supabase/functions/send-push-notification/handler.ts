import type { SupabaseClient } from '@supabase/supabase-js';
import { z } from 'zod';
import { bodyOf, Refusal, type Env, type Handler } from '../_shared/answer.ts';
import { serverClient, signedInCaller } from '../_shared/clients.ts';
import { limit } from '../_shared/limits.ts';
import { postJson } from '../_shared/postJson.ts';
import { TEXTS } from './texts.ts';

/** A phone's notice holds 4 KB, and the request has each text twice. */
const MOST_BYTES = 16 * 1024;

const Notice = z.object({
  user_id: z.uuid(),
  /** In the sender's language, for texts that have no key here. */
  title: z.string().min(1),
  body: z.string(),
  title_key: z.string().nullish(),
  body_key: z.string().nullish(),
  params: z.record(z.string(), z.union([z.string(), z.number(), z.null()])).default({}),
  data: z.record(z.string(), z.json()).default({}),
  category: z.string().default('crew'),
});

/** The switch of the receiver for each kind of notice. */
const SWITCHES = {
  crew: 'notify_crew_alerts',
  invoice: 'notify_payment_reminders',
  updates: 'notify_updates',
} as const;

interface Receiver extends Record<(typeof SWITCHES)[keyof typeof SWITCHES], boolean> {
  push_token: string | null;
  push_enabled: boolean;
  language: string;
}

/** Tells another member of the business, on their phone and in their language. */
export const handler: Handler = async (request, env) => {
  const notice = await bodyOf(request, Notice, MOST_BYTES);
  const server = serverClient(env);
  const sender = await signedInCaller(request, server);
  await requireColleagues(server, sender, notice.user_id);
  await limit(server, { kind: 'push', subject: sender, most: 500, minutes: 60 });

  const { data } = await server
    .from('profiles')
    .select(
      'push_token, push_enabled, language, notify_crew_alerts, notify_payment_reminders, notify_updates',
    )
    .eq('id', notice.user_id)
    .single()
    .throwOnError();
  const receiver = data as Receiver;
  const isWanted =
    receiver.push_enabled && receiver[SWITCHES[notice.category as keyof typeof SWITCHES] ?? 'push_enabled'];
  if (!receiver.push_token || !isWanted || !env('PUSH_URL'))
    return Response.json({ success: true, sent: false });

  const word = (key: string | null | undefined, fallback: string) => {
    const text = key && TEXTS[receiver.language]?.[key.replace(/^push\./, '')];
    if (!text) return fallback;
    return text.replace(/\{(\w+)\}/g, (placeholder, name) => String(notice.params[name] ?? placeholder));
  };
  const isKnown = await push(env, {
    to: receiver.push_token,
    title: word(notice.title_key, notice.title),
    body: word(notice.body_key, notice.body),
    data: notice.data,
  });
  if (!isKnown) {
    const row = server.from('profiles').update({ push_token: null }).eq('id', notice.user_id);
    await row.eq('push_token', receiver.push_token).throwOnError();
  }
  return Response.json({ success: true, sent: isKnown });
};

async function requireColleagues(server: SupabaseClient, caller: string, receiver: string): Promise<void> {
  const { data } = await server
    .from('business_members')
    .select('user_id, business_id')
    .in('user_id', [caller, receiver])
    .eq('is_active', true)
    .throwOnError();
  const businessesOf = (id: string) =>
    data.filter(({ user_id }) => user_id === id).map((row) => row.business_id as string);
  const own = businessesOf(caller);
  if (!businessesOf(receiver).some((business) => own.includes(business))) throw new Refusal('not_a_member');
}

/** False when the app was removed from that phone. */
async function push(env: Env, message: object): Promise<boolean> {
  const response = await postJson(`${env('PUSH_URL')}/send`, message, env('PUSH_KEY'));
  const { data } = (await response.json()) as { data?: { details?: { error?: string } } };
  return data?.details?.error !== 'DeviceNotRegistered';
}
