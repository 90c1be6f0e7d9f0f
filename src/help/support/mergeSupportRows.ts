import type { OutboxItem, ThreadMessage, ThreadRow } from './types';

/** The server's messages, then the outbox messages that haven't reached the server. */
export function mergeSupportRows(messages: ThreadMessage[], outbox: OutboxItem[]): ThreadRow[] {
  const arrived = arrivedIds(messages);
  return [
    ...messages.map((message) => ({ kind: 'message' as const, message })),
    ...outbox
      .filter((item) => !arrived.has(item.client_msg_id))
      .map((item) => ({ kind: 'pending' as const, item })),
  ];
}

/** The outbox ids of the messages that have reached the server */
export const arrivedIds = (messages: ThreadMessage[]) =>
  new Set(messages.flatMap(({ client_msg_id }) => client_msg_id || []));
