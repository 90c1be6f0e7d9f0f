export interface OutboxMessage {
  kind: 'email' | 'sms';
  to: string;
  subject?: string;
  /** Plain text; links in it can be opened from the outbox page. */
  body: string;
  sentAt: string;
}

export interface Outbox {
  send(message: Omit<OutboxMessage, 'sentAt'>): void;
  /** Newest first. */
  list(): readonly OutboxMessage[];
}

const KEPT_MESSAGES = 500;

export function createOutbox(): Outbox {
  const messages: OutboxMessage[] = [];
  return {
    send(message) {
      messages.unshift({ ...message, sentAt: new Date().toISOString() });
      messages.length = Math.min(messages.length, KEPT_MESSAGES);
    },
    list: () => messages,
  };
}
