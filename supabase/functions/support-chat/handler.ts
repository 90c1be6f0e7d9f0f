import { z } from 'zod';
import { bodyOf, type Env, type Handler, logFault, Refusal } from '../_shared/answer.ts';
import { ChatTurn } from '../_shared/chatTurn.ts';
import { serverClient, signedInCaller, type Server } from '../_shared/clients.ts';
import { limit, limitStored } from '../_shared/limits.ts';
import { shownMembership } from '../_shared/staff.ts';
import { storable } from '../_shared/storable.ts';
import { limitTeamNotices, tellOurTeam } from '../_shared/ourTeamChat.ts';

const expected_business_id = z.string().optional();

/** Each message can bring a long chat with the assistant. */
const KILOBYTES_A_DAY = 50_000;

const Request = z.discriminatedUnion('action', [
  z.object({ action: z.literal('get'), mark_read: z.boolean().default(false), expected_business_id }),
  z.object({ action: z.literal('status'), expected_business_id }),
  z.object({ action: z.literal('read'), expected_business_id }),
  z.object({
    action: z.literal('send'),
    client_msg_id: z.string().min(1).max(100),
    body: z.string().trim().min(1).max(4000),
    ai_context: z.array(ChatTurn).max(20).nullish(),
    /** Which app the member has. */
    client: z.record(z.string().max(60), z.string().max(200)).nullish(),
    expected_business_id,
  }),
]);
type Sent = Extract<z.infer<typeof Request>, { action: 'send' }>;

interface Member {
  user_id: string;
  business_id: string;
}

export const handler: Handler = async (request, env) => {
  const server = serverClient(env);
  const membership = await shownMembership(server, await signedInCaller(request, server));
  if (!membership) throw new Refusal('not_a_member');
  const asked = await bodyOf(request, Request);
  const { user_id, business_id } = membership;
  // The phone may have written the message for a business that the member has left since.
  if ((asked.expected_business_id ?? business_id) !== business_id) throw new Refusal('other_business');

  const member = { user_id, business_id };
  if (asked.action === 'send') {
    return Response.json({ success: true, message: await store(server, env, member, asked) });
  }
  const { data: thread } = await server
    .from('support_threads')
    .select('id, status')
    .match(member)
    .maybeSingle()
    .throwOnError();
  if (!thread) return Response.json({ success: true, conversation: null, messages: [], unread: 0 });

  const { id, status } = thread;
  switch (asked.action) {
    case 'get': {
      const messages = await messagesIn(server, id);
      if (asked.mark_read) await markRead(server, id, messages.at(-1)?.created_at);
      return Response.json({ success: true, conversation: { status }, messages });
    }
    case 'status':
      return Response.json({ success: true, status, unread: await unreadIn(server, id) });
    case 'read':
      await markRead(server, id);
      return Response.json({ success: true });
  }
};

const SHOWN = 'id, sender, body, client_msg_id, created_at';

async function messagesIn(server: Server, thread_id: string) {
  const read = server.from('support_messages').select(SHOWN).match({ thread_id });
  return (await read.order('created_at').order('id').throwOnError()).data;
}

async function unreadIn(server: Server, thread_id: string): Promise<number> {
  const count = server.from('support_messages').select('id', { count: 'exact', head: true });
  return (await count.match({ thread_id, sender: 'team' }).is('read_at', null).throwOnError()).count ?? 0;
}

/** Marks our answers up to `until` as read: the member hasn't seen later ones. */
async function markRead(server: Server, thread_id: string, until = 'infinity'): Promise<void> {
  const answers = server.from('support_messages').update({ read_at: new Date().toISOString() });
  await answers
    .match({ thread_id, sender: 'team' })
    .is('read_at', null)
    .lte('created_at', until)
    .throwOnError();
}

/** Returns the message as it is stored. A phone that got no answer sends it again. */
async function store(server: Server, env: Env, member: Member, sent: Sent) {
  await limit(server, { kind: 'support', subject: member.user_id, most: 60, minutes: 60 });
  const threads = server.from('support_threads');
  const { data: thread } = await threads
    .upsert(member, { onConflict: 'user_id,business_id' })
    .select('id')
    .single()
    .throwOnError();
  const place = { thread_id: thread.id, client_msg_id: sent.client_msg_id };
  const stored = async () => {
    const read = server.from('support_messages').select(SHOWN).match(place);
    return (await read.maybeSingle().throwOnError()).data;
  };
  const known = await stored();
  if (known) return known;

  await threads.update({ status: 'waiting' }).eq('id', thread.id).throwOnError();
  const { body, ai_context, client } = sent;
  const message = storable({ ...place, sender: 'user', body, ai_context, client }) as object;
  const subject = member.user_id;
  await limitStored(server, { kind: 'support_kilobytes', subject, most: KILOBYTES_A_DAY, stored: message });
  const { data: added } = await server
    .from('support_messages')
    .upsert(message, { onConflict: 'thread_id,client_msg_id', ignoreDuplicates: true })
    .select('id')
    .throwOnError();
  if (added.length) await callTeam(server, env, member, thread.id);
  return stored();
}

/** Tells the team's chat that a message waits. Leaves out its text, which may be about a business's clients. */
async function callTeam(server: Server, env: Env, { user_id }: Member, thread: string): Promise<void> {
  try {
    await limitTeamNotices(server, user_id);
    const text = `support: a member waits for an answer\nThread ${thread}\n${env('SUPABASE_URL')}`;
    await tellOurTeam(server, env, user_id, text);
  } catch (error) {
    // The message is stored, so the member gets no error.
    logFault(error);
  }
}
