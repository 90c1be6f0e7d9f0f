import { z } from 'zod';
import { bodyOf, type Handler } from '../_shared/answer.ts';
import { serverClient, signedInCaller } from '../_shared/clients.ts';
import { limit } from '../_shared/limits.ts';
import { postJson } from '../_shared/postJson.ts';
import { storable } from '../_shared/storable.ts';

const Notice = z.object({ category: z.string(), text: z.string(), metadata: z.json().optional() });

/** Tells the team what a user reports: keeps it, and posts it in their chat if the project has one. */
export const handler: Handler = async (request, env) => {
  const notice = await bodyOf(request, Notice);
  const server = serverClient(env);
  const user_id = await signedInCaller(request, server);
  await limit(server, { kind: 'team_notice', subject: user_id, most: 20, minutes: 60 });
  await server
    .from('debug_reports')
    .insert({ body: storable({ ...notice, user_id }) })
    .throwOnError();

  const chat = env('CHAT_URL');
  if (chat) {
    const { category, text, metadata } = notice;
    const message = { text: `${category}: ${text}\nUser ${user_id}\n${JSON.stringify(metadata)}` };
    await postJson(`${chat}/messages`, message, env('CHAT_KEY'));
  }
  return Response.json({ success: true });
};
