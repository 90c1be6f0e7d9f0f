import { z } from 'zod';
import { getClient } from '@/core/backend/state';
import { getCachedBusinessId, getCachedUserId } from '@/core/identity';
import { FunctionError, replyOf } from '@/core/net';
import { buildSettings } from '@/core/buildSettings';
import { updates } from '@/platform/updates';
import { rememberCheck, rememberHasThread } from './marks';
import { type OutboxItem, ThreadMessage } from './types';

const CALL_MS = 20_000;

const Answer = z.object({
  success: z.literal(true),
  conversation: z.object({ status: z.string() }).nullish().catch(null),
  messages: z.array(ThreadMessage).catch([]),
  status: z.string().nullish().catch(null),
  unread: z.number().catch(0),
  message: ThreadMessage.optional(),
});

const Refusal = z.object({ error: z.string().min(1) });

/** Throws for a refusal too. The error's message is for us, and never shown to members. */
async function askSupport(request: { action: 'get' | 'status' | 'read' | 'send' } & Record<string, unknown>) {
  const call = getClient().functions.invoke('support-chat', { body: request });
  const reply = await replyOf(call, CALL_MS).catch((error: unknown) => {
    throw failureFrom(error instanceof FunctionError ? error.body : null);
  });
  const answer = Answer.safeParse(reply);
  if (!answer.success) throw failureFrom(reply);
  return answer.data;
}

const failureFrom = (reply: unknown) =>
  new Error(Refusal.safeParse(reply).data?.error ?? 'support_unavailable');

/** The member's messages with our support people. `conversation` is null before the first one. */
export async function fetchSupportThread(markRead: boolean) {
  const { conversation = null, messages } = await askSupport({
    action: 'get',
    mark_read: markRead,
    expected_business_id: getCachedBusinessId() ?? undefined,
  });
  if (conversation) await rememberHasThread();
  return { conversation, messages };
}

export async function fetchSupportUnread(): Promise<number> {
  if (!getCachedUserId()) return 0;
  const { status, unread } = await askSupport({ action: 'status' });
  if (status) await rememberHasThread();
  void rememberCheck();
  return unread;
}

/** Marks the replies as read, as opening the conversation does. */
export const markSupportRead = (): Promise<unknown> => askSupport({ action: 'read' }).catch(() => {});

/** The server stores the message only once, even if it is sent again. */
export async function sendSupportMessage(item: OutboxItem): Promise<ThreadMessage> {
  const { message } = await askSupport({
    action: 'send',
    client_msg_id: item.client_msg_id,
    body: item.body,
    ai_context: item.ai_context,
    client: supportClientInfo(),
    expected_business_id: item.business_id,
  });
  await rememberHasThread();
  return ThreadMessage.parse(message);
}

const MOST_LETTERS = 60;

function supportClientInfo() {
  const { runtimeVersion, updateId } = updates.installed;
  return {
    platform: buildSettings.reportedPlatform,
    app_version: buildSettings.appVersion() || undefined,
    runtime: runtimeVersion?.slice(0, MOST_LETTERS),
    update_id: updateId?.slice(0, MOST_LETTERS),
  };
}
