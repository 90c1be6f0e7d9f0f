import { scheduled } from '../_shared/scheduled.ts';
import { takeIncoming } from '../_shared/sms/incoming.ts';
import { hasSmsService, type IncomingText, repliesAtService } from '../_shared/sms/service.ts';

/**
 * Looks up replies that we missed: the SMS service reports each for a few seconds only, when our functions or the
 * database may be down.
 */
export const handler = scheduled(async ({ server, env, hasRoom }) => {
  if (!hasSmsService(env)) return;
  for (const number of [env('SMS_NUMBER_AU'), env('SMS_NUMBER_US')]) {
    if (!number) continue;
    const missed: IncomingText[] = [];
    for await (const replies of repliesAtService(env, number)) {
      const p_refs = replies.map(({ sid }) => sid);
      const unseen = server.rpc('unseen_events', { p_provider: 'sms', p_refs });
      const refs = new Set((await unseen.throwOnError()).data as string[]);
      // Older pages have no missed replies either: an outage misses all of them, and the oldest are taken first.
      if (!refs.size) break;
      missed.push(...replies.filter(({ sid }) => refs.has(sid)));
    }
    for (const reply of missed.toReversed()) {
      if (!hasRoom()) return;
      await takeIncoming({ server, env }, reply).catch((error: Error) => {
        console.error(`Reply ${reply.sid} has to wait: ${error.message}`);
      });
    }
  }
});
