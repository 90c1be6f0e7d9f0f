import { z } from 'zod';
import { bodyOf, type Handler, Refusal } from '../_shared/answer.ts';
import { serverClient } from '../_shared/clients.ts';
import { limitQueuedMails } from '../_shared/mail/clientMail.ts';
import {
  type BulkEmailAnswer,
  MOST_IN_BATCH,
  MOST_MESSAGE_LETTERS,
  type BulkEmailOutcome,
} from '../_shared/mail/wire.ts';
import { requireStaff } from '../_shared/staff.ts';
import { storableText } from '../_shared/storable.ts';

const Batch = z.object({
  clientIds: z.array(z.guid()).min(1).max(MOST_IN_BATCH),
  message: z.string().overwrite(storableText).trim().min(1).max(MOST_MESSAGE_LETTERS),
  isAboutVisits: z.boolean().default(false),
});

/** Queues mails to clients in the business's own words. `send-queued-mails` sends them. */
export const handler: Handler = async (request, env) => {
  const server = serverClient(env);
  const p_business_ids = await requireStaff(request, server);
  const { clientIds, message, isAboutVisits } = await bodyOf(request, Batch);
  if (isAboutVisits) await limitQueuedMails(server, p_business_ids, clientIds.length);
  const queue = server.rpc('queue_own_words_mails', {
    p_business_ids,
    p_client_ids: clientIds,
    p_message: message,
    p_is_about_visits: isAboutVisits,
  });
  const { data: queued } = await queue.throwOnError();
  if (!queued) throw new Refusal('rate_limit');
  return Response.json({ success: true, ...(queued as BulkEmailOutcome) } satisfies BulkEmailAnswer);
};
