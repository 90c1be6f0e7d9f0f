import { useEffect, useState, useSyncExternalStore } from 'react';
import { chatKey, createHelpChat, ONLY_WELCOME } from './helpChat';

/** The signed-in member's chat with the assistant. It loads once `active` is true. */
export function useHelpChat(active = true) {
  const key = chatKey();
  const [chat, setChat] = useState(() => createHelpChat(undefined));
  if (active && chat.key !== key) setChat(createHelpChat(key));
  useEffect(() => {
    if (active) void chat.restore();
  }, [active, chat]);

  const { messages, loading } = useSyncExternalStore(chat.subscribe, chat.get);
  return { messages: chat.key === key ? messages : ONLY_WELCOME, loading, sendMessage: chat.sendMessage };
}
