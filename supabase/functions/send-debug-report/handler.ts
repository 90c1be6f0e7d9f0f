import { z } from 'zod';
import { bodyOf, type Handler } from '../_shared/answer.ts';
import { serverClient, signedInCaller } from '../_shared/clients.ts';
import { limitStored } from '../_shared/limits.ts';
import { membershipsOf } from '../_shared/staff.ts';
import { storable } from '../_shared/storable.ts';

/** A phone keeps 5 MB of log, which grow by a quarter as a JSON string. */
const MOST_BYTES = 8_000_000;
/** Somebody who works for no business has seen little of the app, and so has a short log. */
const MOST_BYTES_OF_OUTSIDERS = 1_000_000;
/** Five full logs */
const KILOBYTES_A_DAY = 40_000;

const report = z.looseObject({ logs: z.string() });

/** Keeps the log of a phone, with what else the phone tells about itself. */
export const handler: Handler = async (request, env) => {
  const server = serverClient(env);
  const user_id = await signedInCaller(request, server);
  const isMember = (await membershipsOf(server, user_id)).length > 0;
  const sent = await bodyOf(request, report, isMember ? MOST_BYTES : MOST_BYTES_OF_OUTSIDERS);
  const body = { ...sent, user_id };
  await limitStored(server, {
    kind: 'report_kilobytes',
    subject: user_id,
    most: KILOBYTES_A_DAY,
    stored: body,
  });
  await server
    .from('debug_reports')
    .insert({ body: storable(body) })
    .throwOnError();
  return Response.json({ success: true });
};
