import type { Handler } from '../_shared/answer.ts';
import { type BankHolder, importBusiness } from '../_shared/bank/importDue.ts';
import { serverClient } from '../_shared/clients.ts';
import { requireOwnServer } from '../_shared/scheduled.ts';

/** The hosted service ends a function after 150 s. What is left is taken a minute later. */
const MOST_MS = 60_000;
const BUSINESS_MS = 40_000;
const AT_ONCE = 5;

/** Each minute, reads the accounts whose turn it is: at night, or when an import was not finished. */
export const handler: Handler = async (request, env) => {
  await requireOwnServer(request, env);
  const server = serverClient(env);
  const end = Date.now() + MOST_MS;
  let imported = 0;
  while (Date.now() < end) {
    const claim = server.rpc('claim_bank_imports', { p_most: AT_ONCE });
    const holders: BankHolder[] = (await claim.throwOnError()).data;
    if (!holders.length) break;
    await Promise.all(
      holders.map(async (holder) => {
        try {
          await importBusiness({ server, env, deadline: AbortSignal.timeout(BUSINESS_MS) }, holder);
          imported += 1;
        } catch (error) {
          console.error(`The banks of ${holder.user_id} could not be read: ${(error as Error).message}`);
        }
      }),
    );
  }
  return Response.json({ success: true, imported });
};
