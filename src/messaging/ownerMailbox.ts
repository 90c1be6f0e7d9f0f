import { z } from 'zod';
import { getClient } from '@/core/backend/state';
import { getCachedUserId } from '@/core/identity';
import { replyOf } from '@/core/net';

const SENDERS = ['gmail-sender', 'microsoft-sender'];
const ASK_MS = 3000;
const KEPT_MS = 600_000;

const Active = z.object({
  success: z.literal(true),
  available: z.literal(true),
  connected: z.literal(true),
  status: z.literal('active'),
});

let kept: { userId: string | null; askedAt: number; answer: Promise<boolean> } | undefined;

async function checkActive(sender: string): Promise<boolean> {
  try {
    const reply = await replyOf(getClient().functions.invoke(`${sender}/status`, { body: {} }), ASK_MS);
    return Active.safeParse(reply).success;
  } catch {
    return false; // the answer only decides whether an address that bounced can be used again
  }
}

/** Whether e-mails to clients leave from the owner's own mailbox rather than from ours. */
export function ownerMailboxSendsEmail(now = Date.now()): Promise<boolean> {
  const userId = getCachedUserId();
  if (!kept || kept.userId !== userId || now - kept.askedAt >= KEPT_MS) {
    const answer = Promise.all(SENDERS.map(checkActive)).then((answers) => answers.includes(true));
    kept = { userId, askedAt: now, answer };
  }
  return kept.answer;
}

/** Call it when a mailbox was connected or disconnected. */
export function forgetOwnerMailboxStatus(): void {
  kept = undefined;
}
