import { z } from 'zod';
import { postJson } from '../_shared/postJson.ts';
import { noteFailure, PushFate } from '../_shared/push.ts';
import type { Run } from '../_shared/scheduled.ts';

const AT_ONCE = 100;

/** Asks the push service what became of earlier notices, and forgets phones from which the app was removed. */
export async function checkPushReceipts({ server, env, hasRoom }: Run): Promise<void> {
  while (hasRoom()) {
    const due = server.from('pushes').select().lte('due_at', new Date().toISOString());
    const { data: pushes } = await due.order('due_at').limit(AT_ONCE).throwOnError();
    if (!pushes.length) return;
    const ids = pushes.map(({ ticket_id }) => ticket_id);
    const answer = await postJson(`${env('PUSH_URL')}/--/api/v2/push/getReceipts`, { ids }, env('PUSH_KEY'));
    const receipts = z.object({ data: z.record(z.string(), PushFate) }).parse(await answer.json()).data;
    for (const push of pushes) {
      const receipt = receipts[push.ticket_id];
      if (receipt?.status === 'error') await noteFailure(server, push, receipt);
    }
    const seen = pushes.map(({ id }) => id);
    await server.from('pushes').delete().in('id', seen).throwOnError();
  }
}
