import { z } from 'zod';
import { bodyOf, type Handler } from '../_shared/answer.ts';
import { callerId, serverClient } from '../_shared/clients.ts';
import { storable } from '../_shared/storable.ts';

const batch = z.object({ events: z.array(z.unknown()) });
const event = z.looseObject({ id: z.uuid() });

/** Keeps the diagnostics of phones, also of those that are signed out. */
export const handler: Handler = async (request, env) => {
  const { events } = await bodyOf(request, batch);
  const server = serverClient(env);
  const user_id = await callerId(request, server);

  const rows = events.flatMap((sent) => {
    const { success, data } = event.safeParse(sent);
    if (!success) return [];
    const { id, ...rest } = data;
    return [{ id, body: storable({ ...rest, user_id }) }];
  });
  // A phone that missed our answer sends the same events again.
  if (rows.length) await server.from('app_events').upsert(rows, { ignoreDuplicates: true }).throwOnError();
  return Response.json({ success: true, skipped: events.length - rows.length });
};
