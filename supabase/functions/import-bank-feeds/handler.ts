import { type BankHolder, importAndSettleLines } from '../_shared/bank/importDue.ts';
import { scheduled } from '../_shared/scheduled.ts';
import { workThrough } from '../_shared/turns.ts';

const BUSINESS_MS = 40_000;
const QUEUE = { kind: 'bank import', atOnce: 5 };

/** Every ten minutes, imports the bank accounts that are due, most of them once a night. */
export const handler = scheduled(async (run) => {
  const claim = async (p_most: number, isDown: boolean): Promise<BankHolder[]> =>
    isDown ? [] : (await run.server.rpc('claim_bank_imports', { p_most }).throwOnError()).data;
  await workThrough(run, QUEUE, claim, async (holder) => {
    try {
      await importAndSettleLines({ ...run, deadline: AbortSignal.timeout(BUSINESS_MS) }, holder);
      return true;
    } catch (error) {
      console.error(`The banks of ${holder.user_id} could not be read: ${(error as Error).message}`);
      return false;
    }
  });
});
