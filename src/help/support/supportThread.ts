import { getCachedBusinessId, getCachedUserId } from '@/core/identity';
import { breadcrumb } from '@/core/logging/breadcrumbs';
import { createListeners } from '@/core/store';
import type { ChatTurn } from '../../../supabase/functions/_shared/chatTurn';
import { identityKey } from '../identityKey';
import { arrivedIds } from './mergeSupportRows';
import { loadOutbox, newClientMsgId, saveOutbox } from './outbox';
import { fetchSupportThread, sendSupportMessage } from './supportData';
import type { OutboxItem, ThreadMessage } from './types';

interface ThreadState {
  messages: ThreadMessage[];
  /** "waiting" when the member wrote last, then "answered" or "sorted"; null before the first load or message. */
  status: string | null;
  /** The first load has ended, even if it failed. */
  loaded: boolean;
  loadError: boolean;
  outbox: OutboxItem[];
}

export type SupportThread = ReturnType<typeof createThreadStore>;

/**
 * One member's conversation with our support people, in one business. Once somebody else is signed in, it
 * neither changes nor sends anything any more.
 */
export function createThreadStore(onRead: () => void) {
  const identity = identityKey();
  const isCurrent = () => identityKey() === identity;
  const isReady = () => isCurrent() && !!getCachedUserId() && !!getCachedBusinessId();
  const { subscribe, notify } = createListeners();
  const underWay = new Set<string>();
  let state: ThreadState = { messages: [], status: null, loaded: false, loadError: false, outbox: [] };

  function change(next: Partial<ThreadState>): void {
    state = { ...state, ...next };
    notify();
  }

  function changeOutbox(next: (outbox: OutboxItem[]) => OutboxItem[]): Promise<boolean> {
    change({ outbox: next(state.outbox) });
    return saveOutbox(state.outbox);
  }

  const mark = (id: string, itemState: OutboxItem['state']) =>
    changeOutbox((outbox) =>
      outbox.map((item) => (item.client_msg_id === id ? { ...item, state: itemState } : item)),
    );

  async function restore(): Promise<void> {
    const stored = await loadOutbox();
    const known = new Set(state.outbox.map(({ client_msg_id }) => client_msg_id));
    const missing = stored.filter(({ client_msg_id }) => !known.has(client_msg_id));
    if (isCurrent()) await changeOutbox((outbox) => [...outbox, ...missing]);
  }

  async function refresh(): Promise<void> {
    if (!isCurrent()) return change({}); // renders the screen again, which then shows the current member's conversation
    if (!isReady()) return change({ loaded: true, loadError: true });
    const before = new Set(state.messages.map(({ id }) => id));
    try {
      const { conversation, messages } = await fetchSupportThread(true);
      if (!isCurrent()) return;
      // Messages that were sent or loaded during the call can be missing from its result.
      const seen = new Set([...before, ...messages.map(({ id }) => id)]);
      const newer = state.messages.filter(({ id }) => !seen.has(id));
      change({
        messages: [...messages, ...newer],
        status: newer.length ? state.status : (conversation?.status ?? null),
        loadError: false,
      });
      const arrived = arrivedIds(messages);
      const isWaiting = ({ client_msg_id }: OutboxItem) => !arrived.has(client_msg_id);
      if (!state.outbox.every(isWaiting)) void changeOutbox((outbox) => outbox.filter(isWaiting));
      onRead();
    } catch {
      if (isCurrent()) change({ loadError: true });
    }
    if (isCurrent()) change({ loaded: true });
  }

  async function retry(id: string): Promise<void> {
    const item = state.outbox.find(({ client_msg_id }) => client_msg_id === id);
    if (!item || underWay.has(id) || !isCurrent()) return;
    underWay.add(id);
    void mark(id, 'sending');
    try {
      const message = await sendSupportMessage(item);
      if (!isCurrent()) return;
      const isKnown = state.messages.some((known) => known.id === message.id);
      change({ messages: isKnown ? state.messages : [...state.messages, message], status: 'waiting' });
      void changeOutbox((outbox) => outbox.filter(({ client_msg_id }) => client_msg_id !== id));
    } catch {
      if (isCurrent()) void mark(id, 'failed');
    } finally {
      underWay.delete(id);
    }
  }

  /** `transcript` is the chat with the assistant, if the member sends it along. */
  async function send(text: string, transcript: ChatTurn[] | null): Promise<void> {
    const body = text.trim();
    const business_id = getCachedBusinessId();
    if (!body || !business_id || !isCurrent()) return;
    breadcrumb('action', 'support_send');
    const item: OutboxItem = {
      client_msg_id: newClientMsgId(),
      business_id,
      body,
      ai_context: transcript?.length ? transcript : null,
      created_at: new Date().toISOString(),
      state: 'sending',
    };
    await changeOutbox((outbox) => [...outbox, item]);
    await retry(item.client_msg_id);
  }

  return {
    identity,
    get: () => state,
    subscribe,
    /** False while the member's business isn't known: then `send` does nothing. */
    isReady,
    restore,
    refresh,
    retry,
    send,
  };
}
