/*
 * Ties a contract to a season or a quote by storing the other record's id on it. The record is
 * looked up with the contract's own business and client, so an id from elsewhere counts as not
 * found. The season check also serves `send`, which runs it before freezing a draft that already
 * has a season.
 */
import { Refusal } from '../_shared/answer.ts';
import type { Server } from '../_shared/clients.ts';
import { changeContract, type Contract, type ContractRecords } from '../_shared/contractRecords.ts';
import { planMismatches } from '../_shared/contracts/terms.ts';
import type { ContractRefused, LinkQuoteRequest, LinkPlanRequest } from '../_shared/contracts/wire.ts';
import type { MailContext } from '../_shared/mail/clientMail.ts';

/**
 * Null travels up to the handler, which loads the contract again and repeats the action.
 */
type Done = { success: true } | ContractRefused | null;

export async function linkPlan(
  { server }: MailContext,
  { contract }: ContractRecords,
  { plan_id }: LinkPlanRequest,
): Promise<Done> {
  if (contract.status !== 'sent' && contract.status !== 'signed') throw new Refusal('not_sendable');
  // An uploaded PDF is refused here, because `whyNotForSeason` would let it pass without comparing
  // anything.
  if (contract.source !== 'template') throw new Refusal('plan_unverifiable');
  const refusal = await whyNotForSeason(server, contract, plan_id);
  if (refusal) return refusal;
  return linked(server, contract, { seasonal_plan_id: plan_id });
}

export async function linkQuote(
  { server }: MailContext,
  { contract }: ContractRecords,
  { quote_id }: LinkQuoteRequest,
): Promise<Done> {
  // Unlike a season, a quote can also be linked to a draft.
  if (contract.status === 'cancelled') throw new Refusal('not_sendable');
  const { user_id, client_id } = contract;
  const read = server
    .from('invoices')
    .select('id')
    .match({ id: quote_id, user_id, client_id, type: 'quote' });
  // `throwOnError` keeps a failed query from looking like a missing quote.
  if (!(await read.throwOnError()).data.length) throw new Refusal('not_found');
  return linked(server, contract, { origin_quote_id: quote_id });
}

async function linked(server: Server, contract: Contract, link: Partial<Contract>): Promise<Done> {
  return (await changeContract(server, contract, link)) ? { success: true } : null;
}

/** Returns why the contract doesn't fit this season, or null if it does. */
export async function whyNotForSeason(
  server: Server,
  { source, terms, user_id, client_id }: Contract,
  planId: string,
): Promise<ContractRefused | null> {
  // Must be the same client's season: it ends when they cancel the contract.
  const read = server.from('seasonal_plans').select().match({ id: planId, user_id, client_id });
  const { data: plan } = await read.maybeSingle().throwOnError();
  if (!plan) throw new Refusal('not_found');
  // A PDF can't be compared with the season. It needn't be, as staff added it to this very season.
  const mismatches = source === 'upload' ? [] : planMismatches(terms ?? {}, plan);
  // Missing terms are compared as an empty object, not skipped.
  return mismatches.length ? { success: false, code: 'plan_mismatch', mismatches } : null;
}
