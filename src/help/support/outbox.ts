import { z } from 'zod';
import { getRegion } from '@/core/backend/state';
import { getCachedBusinessId, getCachedUserId } from '@/core/identity';
import { emptyIfBroken, readKeptList } from '@/core/offline/keptList';
import { storage } from '@/platform/storage';
import { ChatTurn } from '../../../supabase/functions/_shared/chatTurn';
import type { OutboxItem } from './types';

// The messages to support that wait on the phone, for each member and business

const MOST_ITEMS = 20;

const StoredItem = z.object({
  client_msg_id: z.string(),
  business_id: z.string(),
  body: z.string(),
  ai_context: z.array(ChatTurn).nullable().catch(null),
  created_at: z.string().catch(''),
  // A message that was being sent when the app was closed counts as failed
  state: z.any().transform(() => 'failed' as const),
});

/** Outboxes that couldn't be read. Their messages aren't on screen, and the next save must keep them. */
const unread = new Set<string>();

function place() {
  const [userId, businessId] = [getCachedUserId(), getCachedBusinessId()];
  if (!userId || !businessId) return null;
  return { key: `tavrel.support.outbox.v1.${getRegion()}.${userId}.${businessId}`, businessId };
}

async function read({ key, businessId }: NonNullable<ReturnType<typeof place>>): Promise<OutboxItem[]> {
  return (await readKeptList(key).catch(emptyIfBroken))
    .flatMap((entry) => StoredItem.safeParse(entry).data ?? [])
    .filter(({ business_id }) => business_id === businessId)
    .slice(-MOST_ITEMS);
}

/** Empty when the phone's store can't be read. */
export async function loadOutbox(): Promise<OutboxItem[]> {
  const own = place();
  if (!own) return [];
  try {
    const items = await read(own);
    unread.delete(own.key);
    return items;
  } catch {
    unread.add(own.key);
    return [];
  }
}

/** Returns whether the phone has stored the items. */
export async function saveOutbox(items: OutboxItem[]): Promise<boolean> {
  const own = place();
  if (!own) return false;
  try {
    const given = items.filter(({ business_id }) => business_id === own.businessId);
    const known = new Set(given.map(({ client_msg_id }) => client_msg_id));
    const unseen = unread.has(own.key) ? await read(own) : [];
    const kept = [...unseen.filter(({ client_msg_id }) => !known.has(client_msg_id)), ...given];
    await storage.set(own.key, JSON.stringify(kept.slice(-MOST_ITEMS)));
    return true;
  } catch {
    return false;
  }
}

/** An id by which the server stores a message once, even if it is sent twice. */
export const newClientMsgId = (): string =>
  `m-${Date.now().toString(36)}-${Math.random().toString(36).slice(2, 10)}`;
