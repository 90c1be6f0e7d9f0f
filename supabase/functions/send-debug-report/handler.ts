import { z } from 'zod';
import { bodyOf, type Handler } from '../_shared/answer.ts';
import { serverClient, signedInCaller } from '../_shared/clients.ts';
import { limit } from '../_shared/limits.ts';
import { storable } from '../_shared/storable.ts';

const report = z.looseObject({ logs: z.string() });

/** Keeps the log of a phone, with what else the phone tells about itself. */
export const handler: Handler = async (request, env) => {
  const sent = await bodyOf(request, report);
  const server = serverClient(env);
  const user_id = await signedInCaller(request, server);
  await limit(server, { kind: 'debug_report', subject: user_id, most: 10, minutes: 60 });
  await server
    .from('debug_reports')
    .insert({ body: storable({ ...sent, user_id }) })
    .throwOnError();
  return Response.json({ success: true });
};
