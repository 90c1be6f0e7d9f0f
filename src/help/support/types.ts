import { z } from 'zod';
import type { ChatTurn } from '../../../supabase/functions/_shared/chatTurn';

export const ThreadMessage = z.object({
  id: z.string(),
  /** "user" is the member, "system" the service itself. All other senders are our support people. */
  sender: z.string(),
  body: z.string(),
  /** Made on the phone that sent the message. */
  client_msg_id: z.string().nullish(),
});
export type ThreadMessage = z.infer<typeof ThreadMessage>;

/** A message that the server hasn't confirmed yet. */
export interface OutboxItem {
  client_msg_id: string;
  business_id: string;
  body: string;
  /** The chat with the assistant, if the member includes it. */
  ai_context: ChatTurn[] | null;
  created_at: string;
  state: 'sending' | 'failed';
}

export type ThreadRow = { kind: 'message'; message: ThreadMessage } | { kind: 'pending'; item: OutboxItem };
