import { unlessSeen } from '../outsideEvents.ts';
import { sendPush } from '../push.ts';
import type { Language } from '../language.ts';
import { textIn } from '../pushTexts.ts';
import { isStaff } from '../staff.ts';
import { CLOCK_DIFFERENCE_MS, type IncomingText } from './service.ts';
import type { Texting } from './texting.ts';

// The SMS service itself answers these words, and after a STOP it blocks our texts.
const STOP = ['stop', 'stopall', 'unsubscribe', 'optout', 'revoke', 'end', 'quit', 'cancel'];
const START = ['start', 'unstop', 'yes'];
const HELP = ['help', 'info'];
/** A client may well mean the visit, so the business sees these as replies too. */
const ALSO_REPLIES = ['cancel', 'yes'];

interface Conversation {
  user_id: string;
  client_id: string;
  client: { name: string };
  business: { language: Language | null };
}

/** Stores a text to one of our numbers, and tells the business of a reply. The same text may come several times. */
export const takeIncoming = (texting: Texting, incoming: IncomingText): Promise<void> =>
  unlessSeen(texting.server, { provider: 'sms', event_ref: incoming.sid }, () => take(texting, incoming));

async function take(texting: Texting, incoming: IncomingText): Promise<void> {
  const { server } = texting;
  const word = incoming.text
    .trim()
    .toLowerCase()
    .replace(/[.!]+$/, '');
  if (STOP.includes(word) || START.includes(word)) {
    const pair = { phone: incoming.from, sender: incoming.to };
    const stop = { ...pair, is_over: START.includes(word), written_at: incoming.writtenAt.toISOString() };
    await server.from('sms_stops').upsert(stop, { ignoreDuplicates: true }).throwOnError();
    await server.from('sms_stops').update(stop).match(pair).lte('written_at', stop.written_at).throwOnError();
  }

  const conversation = await conversationOf(texting, incoming);
  if (!conversation) return;
  const { user_id, client_id, business } = conversation;
  const picture = incoming.hasPicture ? textIn(business.language ?? 'en', 'push.pictureReply') : '';
  const isReply = ALSO_REPLIES.includes(word) || ![...STOP, ...START, ...HELP].includes(word);
  const row = {
    user_id,
    client_id,
    direction: 'in',
    kind: isReply ? 'reply' : 'keyword',
    status: 'received',
    body: `${incoming.text.replaceAll('\0', '')}\n${picture}`.trim(),
    phone: incoming.from,
    twilio_sid: incoming.sid,
    sent_at: incoming.writtenAt,
  };
  const add = server.from('sms_messages').upsert(row, { onConflict: 'twilio_sid', ignoreDuplicates: true });
  const { data: added } = await add.select('id').throwOnError();
  if (added.length && isReply) await tellStaff(texting, conversation, row.body);
}

/** Businesses share the number, so a reply is for the business that last texted this phone. */
async function conversationOf(
  { server }: Texting,
  { from: phone, writtenAt }: IncomingText,
): Promise<Conversation | null> {
  const { data } = await server
    .from('sms_messages')
    .select('user_id, client_id, client:clients(name), business:profiles(language)')
    .match({ phone, direction: 'out' })
    .in('status', ['sent', 'delivered'])
    .lt('sent_at', new Date(writtenAt.getTime() + CLOCK_DIFFERENCE_MS).toISOString())
    .order('sent_at', { ascending: false })
    .limit(1)
    .maybeSingle()
    .throwOnError();
  return data as Conversation | null;
}

async function tellStaff(
  texting: Texting,
  { user_id, client_id, client }: Conversation,
  body: string,
): Promise<void> {
  const members = texting.server.from('business_members').select('user_id, role');
  const { data: team } = await members.match({ business_id: user_id, is_active: true }).throwOnError();
  const push = {
    category: 'sms_reply',
    data: { type: 'sms_reply', params: { clientId: client_id } },
    wordsIn: () => ({ title: client.name, body }),
  };
  await Promise.all(team.filter(isStaff).map((member) => sendPush(texting, member.user_id, push)));
}
