import { z } from 'zod';
import { getRegion } from '@/core/backend/state';
import { getCachedUserId } from '@/core/identity';
import { breadcrumb } from '@/core/logging/breadcrumbs';
import { logger } from '@/core/logging/logger';
import { createListeners } from '@/core/store';
import { storage } from '@/platform/storage';
import { ChatTurn } from '../../../supabase/functions/_shared/chatTurn';
import { askAssistant } from './askAssistant';

export interface HelpMessage extends ChatTurn {
  id: string;
  /** Shows a button below the message, for talking to a person. */
  offerHuman?: true;
}

/** Stands first in every chat. Its words come from the catalogue, and it is neither sent nor stored. */
export const WELCOME: HelpMessage = { id: 'welcome', role: 'assistant', content: '' };
export const ONLY_WELCOME: HelpMessage[] = [WELCOME];

const MOST_SAVED = 60;
/** How many messages are sent at most, including the question itself. */
const MOST_SENT = 20;

/** Null while nobody is signed in. */
export function chatKey(): string | null {
  const userId = getCachedUserId();
  return userId && `tavrel.helpChat.v1.${getRegion()}.${userId}`;
}

const turnsOf = (messages: HelpMessage[]): ChatTurn[] =>
  messages.filter((message) => message !== WELCOME).map(({ role, content }) => ({ role, content }));

/** The part of the chat that is sent along with a message to support. */
export const transcriptOf = (messages: HelpMessage[]): ChatTurn[] =>
  turnsOf(messages)
    .filter(({ content }) => content.trim())
    .slice(-MOST_SENT);

function storedTurns(text: string | null): ChatTurn[] {
  try {
    const turns = z.array(z.unknown()).parse(JSON.parse(text ?? '[]'));
    return turns.flatMap((turn) => ChatTurn.safeParse(turn).data ?? []).slice(-MOST_SAVED);
  } catch {
    return [];
  }
}

/** One member's chat with the assistant. */
export function createHelpChat(key: string | null | undefined) {
  const { subscribe, notify } = createListeners();
  let state = { messages: ONLY_WELCOME, loading: false };
  let isRestored = false;
  let made = 0;

  function change(next: Partial<typeof state>): void {
    state = { ...state, ...next };
    notify();
    // Save only after the stored chat was restored, or it would be lost. Don't save after a sign-out.
    if (key && isRestored && key === chatKey()) {
      storage.set(key, JSON.stringify(turnsOf(state.messages).slice(-MOST_SAVED))).catch(() => {});
    }
  }

  const added = (message: Omit<HelpMessage, 'id'>) => [
    ...state.messages,
    { ...message, id: `msg-${++made}` },
  ];

  /** Loads the chat that the phone has stored. If that fails, it tries again when the chat is next opened. */
  async function restore(): Promise<void> {
    if (!key || isRestored) return;
    try {
      const turns = storedTurns(await storage.get(key));
      if (isRestored) return;
      isRestored = true;
      const saved = turns.map((turn, place) => ({ ...turn, id: `saved-${place}` }));
      change({ messages: [WELCOME, ...saved, ...state.messages.slice(1)] });
    } catch {
      // The chat goes on in memory.
    }
  }

  async function sendMessage(text: string): Promise<void> {
    const question = text.trim();
    if (!question || state.loading) return;
    breadcrumb('action', 'help_chat_send');
    logger.logEvent('help_query', { queryLength: question.length });
    change({ messages: added({ role: 'user', content: question }), loading: true });
    const history = turnsOf(state.messages).slice(-MOST_SENT, -1);
    const answer = await askAssistant(question, history);
    change({ messages: added({ role: 'assistant', ...answer }), loading: false });
  }

  return {
    key,
    get: () => state,
    subscribe,
    restore,
    sendMessage,
  };
}
