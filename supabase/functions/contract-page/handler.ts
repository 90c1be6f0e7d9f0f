import { z } from 'zod';
import { bodyOf, type Handler } from '../_shared/answer.ts';
import { serverClient } from '../_shared/clients.ts';
import { changeContract, fetchContract } from '../_shared/contractRecords.ts';
import {
  type ContractPageAnswer,
  type ContractPageRequest,
  type ContractReadAnswer,
  MOST_NAME_LETTERS,
} from '../_shared/contracts/pageWire.ts';
import { tidy } from '../_shared/contracts/text.ts';
import { storableText } from '../_shared/storable.ts';
import { checkObsolete, openContractPage } from './page.ts';
import { signature, clientCancellation } from './signing.ts';

const token = z.string().regex(/^[\w-]{1,200}$/);
const name = z
  .string()
  .transform((text) => tidy(storableText(text)))
  .pipe(z.string().min(1).max(MOST_NAME_LETTERS));
const Body = z.discriminatedUnion('action', [
  z.object({ action: z.literal('read'), token }),
  z.object({ action: z.literal('accept'), token, name }),
  z.object({ action: z.literal('cancel'), token }),
]) satisfies z.ZodType<ContractPageRequest>;

/**
 * Serves the page on which a client reads, accepts and cancels a contract. Nobody signs in: the share token is enough.
 */
export const handler: Handler = async (request, env) => {
  const server = serverClient(env);
  const body = await bodyOf(request, Body, 4096);

  async function serve(): Promise<ContractReadAnswer | ContractPageAnswer> {
    const records = await fetchContract(server, { share_token: body.token });
    // Until it is sent, a contract is the business's own affair.
    if (!records || records.contract.status === 'draft') return { success: false, code: 'not_found' };
    if (await checkObsolete(server, records.contract)) records.contract.status = 'cancelled';
    if (body.action === 'read') return { success: true, ...(await openContractPage(server, records)) };

    const changes =
      body.action === 'accept' ? signature(records, body.name, request) : clientCancellation(records);
    const isDone = !changes || (await changeContract(server, records.contract, changes));
    // Changed meanwhile, perhaps by a second tap: start again with the new state.
    return isDone ? { success: true } : serve();
  }
  return Response.json(await serve());
};
