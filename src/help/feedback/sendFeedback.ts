import { getClient } from '@/core/backend/state';
import { getCachedUserId } from '@/core/identity';
import { messageOf, withTimeout } from '@/core/net';
import { insertTicket, reportingApp } from './ticketData';

export type FeedbackType = 'bug' | 'feature' | 'support';

/** The limit for each of the two steps. */
const STEP_MS = 10_000;

/**
 * Stores a ticket, then tells our team in its chat. Throws if both steps return an error, or as soon as one of them
 * doesn't answer in time.
 */
export async function sendFeedback(type: FeedbackType, title: string, message: string): Promise<void> {
  const user_id = getCachedUserId();
  const isStored = await worked('insert', insertTicket({ user_id: user_id!, type, message }));
  const notice = {
    category: type === 'bug' ? 'error' : 'feedback',
    text: `*${title}:*\n${message}`,
    user_id,
    metadata: { type, ...reportingApp() },
  };
  const isTold = await worked('slack-notify', getClient().functions.invoke('slack-notify', { body: notice }));
  if (!isStored && !isTold) throw new Error('Neither the backend nor the team took the feedback');
}

async function worked(step: string, call: PromiseLike<{ error: unknown }>): Promise<boolean> {
  const { error } = await withTimeout(call, STEP_MS);
  if (error) console.warn(`[FeedbackModal] ${step} error:`, messageOf(error));
  return !error;
}
