import { randomUUID } from 'node:crypto';
import type { MailboxKind } from '../../supabase/functions/_shared/mail/mailboxWire.ts';

export interface OutboxMessage {
  id: string;
  kind: 'email' | 'sms' | 'push' | 'chat';
  to: string;
  subject?: string;
  /** Plain text; links in it can be opened from the outbox page. */
  body: string;
  sentAt: string;
  // Only for mails and texts that our functions send, not for those about signing in
  from?: string;
  cc?: string;
  replyTo?: string;
  html?: string;
  tags?: Record<string, string>;
  /** The URL to which a mail program posts when the recipient unsubscribes. */
  unsubscribeUrl?: string;
  // Only for mails from an owner's own mailbox
  mailbox?: { kind: MailboxKind; email: string };
  /** The names of its attachments. */
  files?: string[];
  // Only for notices to a phone
  data?: Record<string, unknown>;
  category?: string;
  /** The phone replaces an earlier notice that has the same value. */
  replaces?: string;
}

export interface Outbox {
  send(message: Omit<OutboxMessage, 'id' | 'sentAt'>): OutboxMessage;
  /** Newest first. */
  list(): readonly OutboxMessage[];
}

const KEPT_MESSAGES = 500;

export function createOutbox(): Outbox {
  const messages: OutboxMessage[] = [];
  return {
    send(message) {
      const sent = { ...message, id: randomUUID(), sentAt: new Date().toISOString() };
      const place = messages.findIndex(
        ({ to, replaces }) => replaces && replaces === sent.replaces && to === sent.to,
      );
      if (place >= 0) messages.splice(place, 1);
      messages.unshift(sent);
      messages.length = Math.min(messages.length, KEPT_MESSAGES);
      return sent;
    },
    list: () => messages,
  };
}
