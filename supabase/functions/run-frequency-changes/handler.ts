import type { SupabaseClient } from '@supabase/supabase-js';
import type { Env, Handler } from '../_shared/answer.ts';
import { serverClient } from '../_shared/clients.ts';
import { type Push, sendPush } from '../_shared/push.ts';
import { textIn } from '../_shared/pushTexts.ts';
import { requireOwnServer } from '../_shared/scheduled.ts';

/** The next minute's run takes the rest. */
const MOST_MS = 45_000;

const NOTICE: Push = {
  category: 'crew',
  data: { screen: 'OperatorHome' },
  wordsIn: (language) => ({
    title: textIn(language, 'calendar.scheduleUpdateTitle')!,
    body: textIn(language, 'push.frequencyChanged')!,
  }),
};

/** Moves the running frequency changes on, and tells the crew of those that have ended. */
export const handler: Handler = async (request, env) => {
  await requireOwnServer(request, env);
  const server = serverClient(env);
  await advanceAll(server);
  await tellCrews(server, env);
  return Response.json({ success: true });
};

/** The changes take turns, so that a long one doesn't hold up other businesses. */
async function advanceAll(server: SupabaseClient): Promise<void> {
  const end = Date.now() + MOST_MS;
  const { data } = await server.from('frequency_changes').select('id').eq('status', 'running').throwOnError();
  const turns: string[] = data.map(({ id }) => id);
  for (const id of turns) {
    if (Date.now() > end) break;
    const { data: change, error } = await server.rpc('advance_frequency_change', { p_change_id: id });
    if (error) console.error(`Frequency change ${id} has to wait: ${error.message}`);
    else if (change?.status === 'running' && !change.busy) turns.push(id);
  }
}

async function tellCrews(server: SupabaseClient, env: Env): Promise<void> {
  // Claimed before sending: two runs may overlap, and each member is told once.
  const { data: ended } = await server
    .from('frequency_changes')
    .update({ is_notice_due: false })
    .eq('is_notice_due', true)
    .select('id, crew_notice')
    .throwOnError();
  for (const { id, crew_notice } of ended) {
    for (const member of Object.keys(crew_notice)) {
      crew_notice[member] = (await sendPush({ server, env }, member, NOTICE)) ? 'sent' : 'not_sent';
    }
    const { error } = await server.from('frequency_changes').update({ crew_notice }).eq('id', id);
    if (error) console.error(`The notices of frequency change ${id} weren't recorded: ${error.message}`);
  }
}
