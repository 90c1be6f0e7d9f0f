import { z } from 'zod';
import { callFunctionDirectly, readAccessToken } from '@/core/backend/directCall';
import { getClient } from '@/core/backend/state';
import { isRecord } from '@/core/json';
import { dataOf, withTimeout } from '@/core/net';
import type { PlanMismatch } from '../../../supabase/functions/_shared/contracts/terms';
import {
  CONTRACT_REFUSALS,
  type CancelAnswer,
  type CancelRequest,
  type ContractChannel,
  type ContractRequest,
  type HandoffRequest,
  type SendAnswer,
} from '../../../supabase/functions/_shared/contracts/wire';
import { buildContractViewUrl } from './contractRow';
import { PLAN_MISMATCH_LABEL } from './labels';
import { ContractError, type ContractErrorCode, type ContractResult, resultOf } from './result';

// What the server does with a contract once its draft is written. Nothing here throws.

const CALL_MS = 45_000;
const CHECK_MS = 8000;

export interface SendOutcome {
  /** The contract page's URL. */
  url: string;
  email: SendAnswer['email'];
}

const UNCERTAIN: ContractErrorCode[] = ['offline', 'failed', 'email_failed', 'draft_changed', 'not_sendable'];

export const mayHaveBeenSent = (code: ContractErrorCode): boolean => UNCERTAIN.includes(code);

/**
 * `expectedUpdatedAt` is the draft's `updated_at`, or null to send a sent contract again. `email` is "unknown" if the
 * call failed, but the contract is sent.
 */
export async function sendContract(
  contractId: string,
  channel: ContractChannel,
  expectedUpdatedAt: string | null,
): Promise<ContractResult<SendOutcome>> {
  const request = { contract_id: contractId, channel, expected_updated_at: expectedUpdatedAt };
  const reply = await resultOf(() => ask({ action: 'send', ...request }));
  if (reply.ok) {
    const { success, data } = SendReply.safeParse(reply.value);
    return success ? { ok: true, value: data } : { ok: false, code: 'failed' };
  }
  if (!mayHaveBeenSent(reply.code)) return reply;
  const url = await fetchOpenPage(contractId).catch(() => null);
  return url ? { ok: true, value: { url, email: 'unknown' } } : reply;
}

const SendReply = z.object({
  url: z.string().min(1),
  email: z.enum(['sent', 'queued', 'attention', 'unknown']).nullable().catch(null),
});

/** The page where the client can accept the contract now, or null. */
async function fetchOpenPage(contractId: string): Promise<string | null> {
  const row = getClient().from('contracts').select('status, share_token').eq('id', contractId);
  const contract = await dataOf(row.maybeSingle(), CHECK_MS);
  return contract?.status === 'sent' ? buildContractViewUrl(contract.share_token) : null;
}

export interface CancelOutcome {
  /** Whether the client gets an e-mail. */
  clientNotice: CancelAnswer['client_notice'];
  url: string | null;
  /** The last day of service, after notice on a signed contract. */
  effectiveEndDate: string | null;
}

/**
 * Withdraws a sent contract, or gives notice on a signed one. `expectedStatus` is the status that the user sees: the
 * call is refused if the client has signed or cancelled since.
 */
export const cancelContract = (
  contractId: string,
  expectedStatus?: CancelRequest['expected_status'],
): Promise<ContractResult<CancelOutcome>> =>
  resultOf(async () => {
    const request = { contract_id: contractId, expected_status: expectedStatus };
    const reply = CancelReply.parse(await ask({ action: 'cancel', ...request }));
    return {
      clientNotice: reply.client_notice,
      url: reply.url,
      effectiveEndDate: reply.effective_end_date,
    };
  });

const CancelReply = z.object({
  client_notice: z.enum(['sent', 'queued', 'none']).catch('none'),
  url: z.string().nullable().catch(null),
  effective_end_date: z.string().nullable().catch(null),
});

/** Records what happened to a message that the user sends from the phone's own apps. */
export async function recordHandoff(
  contractId: string,
  purpose: HandoffRequest['purpose'],
  channel: HandoffRequest['channel'],
  outcome: HandoffRequest['outcome'],
): Promise<void> {
  await resultOf(() => ask({ action: 'handoff', contract_id: contractId, purpose, channel, outcome }));
}

/** For a sent or signed contract. */
export const linkSeasonalPlan = (contractId: string, planId: string): Promise<ContractResult> =>
  resultOf(async () => {
    await ask({ action: 'link', contract_id: contractId, plan_id: planId });
  });

export const linkContractToQuote = (contractId: string, quoteId: string): Promise<ContractResult> =>
  resultOf(async () => {
    await ask({ action: 'link_quote', contract_id: contractId, quote_id: quoteId });
  });

type Reply = Record<string, unknown>;

async function ask(request: ContractRequest): Promise<Reply> {
  const token = await readAccessToken(new ContractError('forbidden'));
  const { status, body } = await withTimeout(post(token, request), CALL_MS);
  if (body.success !== true) throw refusalIn(status, body);
  return body;
}

async function post(token: string, request: ContractRequest): Promise<{ status: number; body: Reply }> {
  const response = await callFunctionDirectly('contract-actions', token, request);
  const body: unknown = await response.json().catch(() => null);
  return { status: response.status, body: isRecord(body) ? body : {} };
}

function refusalIn(status: number, { code, missing, mismatches }: Reply): ContractError {
  if (code === 'contracts_unavailable' || (status === 404 && !code)) return new ContractError('unavailable');
  if (code === 'terms_incomplete' && Array.isArray(missing) && missing.includes('business_timezone')) {
    return new ContractError('business_timezone_missing');
  }
  return new ContractError(
    CONTRACT_REFUSALS.find((known) => known === code) ?? 'failed',
    Array.isArray(mismatches) ? mismatches.filter(isPlanMismatch) : undefined,
  );
}

const isPlanMismatch = (code: unknown): code is PlanMismatch =>
  typeof code === 'string' && Object.hasOwn(PLAN_MISMATCH_LABEL, code);
