import { scheduled } from '../_shared/scheduled.ts';
import { takeIncoming } from '../_shared/sms/incoming.ts';
import { hasSmsService, type IncomingText, repliesAtService } from '../_shared/sms/service.ts';

/**
 * Looks up replies that we missed. The SMS service reports each reply for only a few seconds, and our backend may be
 * down then.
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
      // The first page has the newest replies. Each run takes the missed replies oldest first, so a run that ends early
      // leaves only the newest. If a page has no missed reply, the older pages after it therefore have none either.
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
