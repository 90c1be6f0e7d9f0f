import { z } from 'zod';
import { bodyOf, type Handler } from '../_shared/answer.ts';
import { serverClient, signedInCaller } from '../_shared/clients.ts';
import { storable } from '../_shared/storable.ts';
import { limitTeamNotices, tellOurTeam } from '../_shared/ourTeamChat.ts';

/** Feedback can have 10,000 characters. Crashes are shorter. */
const MOST_BYTES = 32 * 1024;

const Notice = z.object({ category: z.string(), text: z.string(), metadata: z.json().optional() });

/** Stores a crash or a user's feedback, and posts it in the team's chat if there is one. */
export const handler: Handler = async (request, env) => {
  const server = serverClient(env);
  const user_id = await signedInCaller(request, server);
  const notice = await bodyOf(request, Notice, MOST_BYTES);
  await limitTeamNotices(server, user_id);
  await server
    .from('debug_reports')
    .insert({ body: storable({ ...notice, user_id }) })
    .throwOnError();

  const { category, text, metadata } = notice;
  await tellOurTeam(
    server,
    env,
    user_id,
    `${category}: ${text}\nUser ${user_id}\n${JSON.stringify(metadata)}`,
  );
  return Response.json({ success: true });
};
