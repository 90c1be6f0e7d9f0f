import { z } from 'zod';
import { bodyOf, type Handler } from '../_shared/answer.ts';
import { serverClient, signedInCaller } from '../_shared/clients.ts';
import { limit } from '../_shared/limits.ts';
import { postJson } from '../_shared/postJson.ts';
import { storable } from '../_shared/storable.ts';

/** The app sends 2,000 characters of a crash and five lines of its stack. */
const MOST_BYTES = 32 * 1024;

const Notice = z.object({ category: z.string(), text: z.string(), metadata: z.json().optional() });

/** Tells the team what a user reports: keeps it, and posts it in their chat if the project has one. */
export const handler: Handler = async (request, env) => {
  const server = serverClient(env);
  const user_id = await signedInCaller(request, server);
  const notice = await bodyOf(request, Notice, MOST_BYTES);
  await limit(server, { kind: 'team_notice', subject: user_id, most: 20, minutes: 60 });
  await server
    .from('debug_reports')
    .insert({ body: storable({ ...notice, user_id }) })
    .throwOnError();

  const chat = env('CHAT_URL');
  if (chat) {
    const { category, text, metadata } = notice;
    const message = { text: escaped(`${category}: ${text}\nUser ${user_id}\n${JSON.stringify(metadata)}`) };
    await postJson(`${chat}/messages`, message, env('CHAT_KEY'));
  }
  return Response.json({ success: true });
};

/** The chat reads `<!channel>` as a call to everybody, and `<address|words>` as a link that hides its address. */
const escaped = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
