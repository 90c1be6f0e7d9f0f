import type { Run } from '../_shared/scheduled.ts';
import { takeTurns } from '../_shared/turns.ts';

export interface DueNotice {
  id: string;
  user_id: string;
  kind: string;
  about: string;
  facts: unknown;
  /** All notices that this one combines. */
  ids: string[];
}

/**
 * Sends the due notices to phones or by e-mail, and then marks them as sent. If a run is cut off, its last notices are
 * sent again.
 */
export async function tellDue(
  run: Run,
  { byMail: p_by_mail, atOnce }: { byMail: boolean; atOnce: number },
  tell: (notice: DueNotice) => Promise<void>,
): Promise<void> {
  const { data } = await run.server.rpc('notices_due', { p_by_mail }).throwOnError();
  const turns = { kind: p_by_mail ? 'owner mail' : 'notice', atOnce };
  await takeTurns(run, turns, data, async (notice) => {
    await tell(notice);
    await run.server.rpc('end_notices', { p_ids: notice.ids, p_by_mail }).throwOnError();
  });
}
