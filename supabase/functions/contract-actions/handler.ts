/*
 * Answers a staff member's request about a contract. The caller's businesses are found first, then
 * the body is parsed, and the contract is loaded and passed to the function for its action. A
 * refusal that such a function returns becomes a 400 with its details, while a thrown `Refusal`
 * leaves the handler as an exception.
 */
import { z } from 'zod';
import { bodyOf, type Handler, Refusal } from '../_shared/answer.ts';
import { serverClient } from '../_shared/clients.ts';
import { type ContractRecords, fetchContract } from '../_shared/contractRecords.ts';
import type { ContractAnswer, ContractRequest } from '../_shared/contracts/wire.ts';
import type { MailContext } from '../_shared/mail/clientMail.ts';
import { staffBusinesses } from '../_shared/staff.ts';
import { cancel } from './cancel.ts';
import { addHandoff } from './history.ts';
import { linkPlan, linkQuote } from './link.ts';
import { send } from './send.ts';

const contract_id = z.guid();
const Body = z.discriminatedUnion('action', [
  z.object({
    action: z.literal('send'),
    contract_id,
    channel: z.enum(['sms', 'email', 'both', 'share']),
    expected_updated_at: z.string().nullable(),
  }),
  z.object({
    action: z.literal('cancel'),
    contract_id,
    expected_status: z.enum(['sent', 'signed']).optional(),
  }),
  z.object({
    action: z.literal('handoff'),
    contract_id,
    purpose: z.enum(['invite', 'copy', 'closed']),
    channel: z.enum(['sms', 'share']),
    outcome: z.enum(['opened', 'confirmed', 'shared', 'dismissed']),
  }),
  z.object({ action: z.literal('link'), contract_id, plan_id: z.guid() }),
  z.object({ action: z.literal('link_quote'), contract_id, quote_id: z.guid() }),
]) satisfies z.ZodType<ContractRequest>;

export const handler: Handler = async (request, env) => {
  const post = { server: serverClient(env), env };
  const businessIds = await staffBusinesses(request, post.server);
  // A caller without a business is turned away before the body is read.
  if (!businessIds.length) throw new Refusal('forbidden');
  const answer = await act(post, businessIds, await bodyOf(request, Body, 4096));
  return Response.json(answer, { status: answer.success ? 200 : 400 });
};

/**
 * Each repeat loads the contract anew, so the action's checks run on the new state. For example, a
 * draft that was edited during `send` comes back with another `updated_at`, and the second round
 * ends with `draft_changed`.
 */
async function act(
  post: MailContext,
  businessIds: string[],
  request: ContractRequest,
): Promise<ContractAnswer> {
  const records = await fetchContract(post.server, { id: request.contract_id });
  // Another business's contract gets the same answer as an unknown id, so the answer doesn't tell
  // that it exists.
  if (!records || !businessIds.includes(records.contract.user_id)) throw new Refusal('not_found');
  // Null means that the contract was changed meanwhile, perhaps by its client: start again with the new state.
  return (await actOn(post, records, request)) ?? act(post, businessIds, request);
}

function actOn(
  post: MailContext,
  records: ContractRecords,
  request: ContractRequest,
): Promise<ContractAnswer | null> {
  switch (request.action) {
    case 'send':
      return send(post, records, request);
    case 'cancel':
      return cancel(post, records, request);
    case 'handoff':
      return addHandoff(post, records, request);
    case 'link':
      return linkPlan(post, records, request);
    case 'link_quote':
      return linkQuote(post, records, request);
  }
}
