import { scheduled } from '../_shared/scheduled.ts';
import { takeIncoming } from '../_shared/sms/incoming.ts';
import { hasSmsService, type IncomingText, repliesAtService } from '../_shared/sms/service.ts';

/**
 * The SMS service tells of a reply for a few seconds only. If our functions or the database were down then, it is looked up
 * there.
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
      // An outage misses all that comes, and the oldest are taken first: so before these none is left.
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
