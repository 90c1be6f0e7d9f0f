/*
 * Claims up to five bank holders at a time and imports their lines side by side, batch after
 * batch, until none is left or the run has no more room.
 */
import { type BankHolder, importAndSettleLines } from '../_shared/bank/importDue.ts';
import { scheduled } from '../_shared/scheduled.ts';

const BUSINESS_MS = 40_000;
const AT_ONCE = 5;

/** Every ten minutes, imports the bank accounts that are due, most of them once a night. */
export const handler = scheduled(async ({ server, env, hasRoom }) => {
  while (hasRoom()) {
    const claim = server.rpc('claim_bank_imports', { p_most: AT_ONCE });
    const holders: BankHolder[] = (await claim.throwOnError()).data;
    if (!holders.length) break;
    await Promise.all(
      holders.map(async (holder) => {
        // Caught per holder, as one rejection would otherwise make `Promise.all` reject and end
        // the loop.
        try {
          await importAndSettleLines({ server, env, deadline: AbortSignal.timeout(BUSINESS_MS) }, holder);
        } catch (error) {
          console.error(`The banks of ${holder.user_id} could not be read: ${(error as Error).message}`);
        }
      }),
    );
  }
});
