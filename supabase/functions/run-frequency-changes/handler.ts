import { fingerprintOf } from '../_shared/fingerprint.ts';
import { type Push, sendPush } from '../_shared/push.ts';
import { textIn } from '../_shared/pushTexts.ts';
import { type Run, scheduled } from '../_shared/scheduled.ts';
import { takeTurns } from '../_shared/turns.ts';

const TURNS = { kind: 'frequency change', atOnce: 3 };

const NOTICE: Push = {
  category: 'crew',
  data: { screen: 'OperatorHome' },
  wordsIn: (language) => ({
    title: textIn(language, 'calendar.scheduleUpdateTitle')!,
    body: textIn(language, 'push.frequencyChanged')!,
  }),
};

/** Continues the running frequency changes, and tells the crew when a change has ended. */
export const handler = scheduled(async (run) => {
  await advanceAll(run);
  await tellCrews(run);
});

/**
 * The changes take turns, a few series at a time, so that a long one doesn't hold up others. If a call fails, the next
 * run repeats it, as the owner is waiting.
 */
async function advanceAll(run: Run): Promise<void> {
  const running = run.server
    .from('frequency_changes')
    .select('id, user_id:business_id')
    .eq('status', 'running');
  await takeTurns(run, TURNS, (await running.order('created_at').throwOnError()).data, async ({ id }) => {
    const step = run.server.rpc('advance_frequency_change', { p_change_id: id });
    const { data: change } = await step.throwOnError();
    if (change?.status === 'running' && !change.busy) return 'again';
  });
}

async function tellCrews(run: Run): Promise<void> {
  const changes = () => run.server.from('frequency_changes');
  const { data: ended } = await changes().select('id, crew_notice').eq('is_notice_due', true).throwOnError();
  for (const { id, crew_notice } of ended) {
    if (!run.hasRoom()) return;
    for (const member of Object.keys(crew_notice)) {
      // If this run is cut off, the next one sends the notice again, with the same id.
      const notice = fingerprintOf([id, member]).slice(0, 32);
      crew_notice[member] = (await sendPush(run, member, NOTICE, notice)) ? 'sent' : 'not_sent';
    }
    await changes().update({ crew_notice, is_notice_due: false }).eq('id', id).throwOnError();
  }
}
