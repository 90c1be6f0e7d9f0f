import { z } from 'zod';

/** A turn of a member's chat with the assistant. */
export const ChatTurn = z.object({
  role: z.enum(['user', 'assistant']),
  content: z.string().max(10_000),
});
export type ChatTurn = z.infer<typeof ChatTurn>;
