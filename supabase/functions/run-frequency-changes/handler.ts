import type { SupabaseClient } from '@supabase/supabase-js';
import type { Env, Handler } from '../_shared/answer.ts';
import { serverClient } from '../_shared/clients.ts';
import { type Push, sendPush } from '../_shared/push.ts';
import { textIn } from '../_shared/pushTexts.ts';
import { requireOwnServer } from '../_shared/scheduled.ts';
import { takeTurns } from '../_shared/turns.ts';

/** The next minute's run takes the rest. */
const MOST_MS = 45_000;
const AT_ONCE = 3;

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

/**
 * A few series of each in turn, so that a long one doesn't hold up other businesses. One that fails is tried again in the
 * next run, whatever its setbacks: its owner is waiting.
 */
async function advanceAll(server: SupabaseClient): Promise<void> {
  const turns = { server, kind: 'frequency change', atOnce: AT_ONCE, end: Date.now() + MOST_MS };
  const running = server.from('frequency_changes').select('id, user_id:business_id').eq('status', 'running');
  await takeTurns(turns, (await running.order('created_at').throwOnError()).data, async ({ id }) => {
    const step = server.rpc('advance_frequency_change', { p_change_id: id });
    const { data: change } = await step.throwOnError();
    if (change?.status === 'running' && !change.busy) return 'again';
  });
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
