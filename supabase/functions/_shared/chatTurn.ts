import { z } from 'zod';

export const ChatTurn = z.object({
  role: z.enum(['user', 'assistant']),
  content: z.string().max(10_000),
});
export type ChatTurn = z.infer<typeof ChatTurn>;
