import { z } from 'zod';
import { bodyOf, type Handler } from '../_shared/answer.ts';
import { callerId, serverClient } from '../_shared/clients.ts';
import { limitStored, networkOf } from '../_shared/limits.ts';
import { storable } from '../_shared/storable.ts';

// The app sends 25 events at a time, each of about half a kilobyte.
const MOST_BYTES = 512 * 1024;
const MOST_EVENTS = 100;
const LONGEST_EVENT = 16 * 1024;
/** A busy phone sends some 500 KB. Without a session, all phones behind an IP address share this limit. */
const KILOBYTES_A_DAY = 20_000;

const batch = z.object({ events: z.array(z.unknown()).max(MOST_EVENTS) });
const event = z.looseObject({ id: z.uuid() }).refine((sent) => JSON.stringify(sent).length <= LONGEST_EVENT);

/** Keeps the diagnostics of phones, also of those that are signed out. */
export const handler: Handler = async (request, env) => {
  const { events } = await bodyOf(request, batch, MOST_BYTES);
  const server = serverClient(env);
  const user_id = await callerId(request, server);
  const rows = events.flatMap((sent) => {
    const { success, data } = event.safeParse(sent);
    if (!success) return [];
    const { id, ...rest } = data;
    return [{ id, body: storable({ ...rest, user_id }) }];
  });
  const subject = user_id ?? networkOf(request);
  await limitStored(server, { kind: 'event_kilobytes', subject, most: KILOBYTES_A_DAY, stored: rows });
  // A phone that missed our answer sends the same events again.
  if (rows.length) await server.from('app_events').upsert(rows, { ignoreDuplicates: true }).throwOnError();
  return Response.json({ success: true, skipped: events.length - rows.length });
};
