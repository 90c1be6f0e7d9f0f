import { piecesOf } from '@/core/piecesOf';
import { MOST_IN_BATCH } from '../../../supabase/functions/_shared/mail/wire';
import { recordQueuedEmail } from './deviceHistory';
import { queueBulkEmail } from './notifyData';

/** Queues the same words for each client. A batch that fails doesn't stop the next. */
export async function queueForAll(clientIds: readonly string[], message: string) {
  const result = { queued: 0, unconfirmed: 0, failedIds: [] as string[] };
  for (const ids of piecesOf(clientIds, MOST_IN_BATCH)) {
    try {
      const queued = await queueBulkEmail(ids, message.trim());
      result.queued += queued;
      // The answer doesn't say whom it left out, so a short batch marks nobody.
      if (queued < ids.length) result.unconfirmed += ids.length - queued;
      else await Promise.all(ids.map(recordQueuedEmail));
    } catch {
      result.failedIds.push(...ids);
    }
  }
  return result;
}
