import { type Env, logFault } from './answer.ts';
import type { Server } from './clients.ts';
import { limit } from './limits.ts';
import { postJson } from './postJson.ts';
import { storable } from './storable.ts';

/** Refuses a user who would flood the team. */
export const limitTeamNotices = (server: Server, user_id: string) =>
  limit(server, { kind: 'team_notice', subject: user_id, most: 20, minutes: 60 });

/** Posts in our own team's chat, if the project has one. */
export async function postToOurTeam(env: Env, text: string): Promise<void> {
  const chat = env('CHAT_URL');
  if (chat) await postJson(`${chat}/messages`, { text: escaped(text) }, env('CHAT_KEY'));
}

/** Posts a user's message in the team's chat, or later if the chat is down. */
export async function tellOurTeam(server: Server, env: Env, user_id: string, text: string): Promise<void> {
  try {
    await postToOurTeam(env, text);
  } catch (error) {
    logFault(error);
    const notice = { user_id, kind: 'team', about: crypto.randomUUID(), facts: storable({ text }) };
    await server.from('notices').insert(notice).throwOnError();
  }
}

/** The chat reads `<!channel>` as a call to everybody, and `<address|words>` as a link that hides its address. */
const escaped = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
