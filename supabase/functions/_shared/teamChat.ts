import type { SupabaseClient } from '@supabase/supabase-js';
import type { Env } from './answer.ts';
import { limit } from './limits.ts';
import { postJson } from './postJson.ts';

/** Refuses a user who would flood the team. */
export const limitNotices = (server: SupabaseClient, user_id: string) =>
  limit(server, { kind: 'team_notice', subject: user_id, most: 20, minutes: 60 });

/** Posts in our own team's chat, if the project has one. */
export async function postToTeam(env: Env, text: string): Promise<void> {
  const chat = env('CHAT_URL');
  if (chat) await postJson(`${chat}/messages`, { text: escaped(text) }, env('CHAT_KEY'));
}

/** The chat reads `<!channel>` as a call to everybody, and `<address|words>` as a link that hides its address. */
const escaped = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
