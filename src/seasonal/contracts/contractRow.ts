import { z } from 'zod';
import type { Row } from '@/core/database';
import { isRecord } from '@/core/json';
import { buildSettings } from '@/core/buildSettings';
import {
  type PlanMismatch,
  planMismatches,
  type StoredTerms,
} from '../../../supabase/functions/_shared/contracts/terms';
import type { ContractPlanSeed } from '../types';

// Most columns of a wrong kind count as empty: one odd value must not hide a client's contract.
const text = z.string().catch('');
const textOrNull = z.string().nullable().catch(null);
const section = z.object({ heading: z.string(), paragraphs: z.array(z.string()) });

const ContractColumns = z.object({
  id: z.string(),
  client_id: text,
  seasonal_plan_id: textOrNull,
  origin_quote_id: textOrNull,
  source: z.enum(['template', 'upload']),
  status: z.enum(['draft', 'sent', 'signed', 'cancelled']),
  title: text,
  terms: z.custom<StoredTerms>(isRecord).nullable().catch(null),
  document_path: textOrNull,
  document_name: textOrNull,
  share_token: text,
  created_at: text,
  updated_at: text,
  frozen_at: textOrNull,
  rendered: z
    .object({ title: z.string(), sections: z.array(section), acceptanceText: z.string() })
    .nullable()
    .catch(null),
  rendered_sha256: textOrNull,
  sent_at: textOrNull,
  sent_via: textOrNull,
  last_sent_at: textOrNull,
  send_count: z.number().catch(0),
  viewed_at: textOrNull,
  signed_at: textOrNull,
  signed_name: textOrNull,
  signed_ip: textOrNull,
  signed_user_agent: textOrNull,
  cooling_off_ends_at: textOrNull,
  cooling_off_deadline: textOrNull,
  cancellation_notice: section.nullable().catch(null),
  cancelled_at: textOrNull,
  cancelled_by: z.enum(['operator', 'client']).nullable().catch(null),
  effective_end_date: textOrNull,
} satisfies Partial<Record<keyof Row<'contracts'>, z.ZodType>>);

const ContractRow = ContractColumns.extend({
  /** The offer for which the contract was written. Missing after `updateDraft`. */
  offer: z.object({ accepted_at: textOrNull }).optional().catch(undefined),
});

export type Contract = z.output<typeof ContractRow>;

export const CONTRACT_SELECT = [
  ...Object.keys(ContractColumns.shape),
  'offer:invoices!contracts_origin_quote_id_fkey(accepted_at)',
].join(', ');

/** Null for a row that is no contract. */
export const toContractRow = (row: unknown): Contract | null => ContractRow.safeParse(row).data ?? null;

const EventRow = z.object({
  id: z.number(),
  /** Such as "viewed" or "handoff". */
  kind: z.string(),
  channel: textOrNull,
  detail: z.record(z.string(), z.unknown()).catch({}),
  created_at: z.string(),
});

/** Something that happened to a contract. The server writes them all. */
export type ContractEvent = z.output<typeof EventRow>;

export const toContractEvent = (row: unknown): ContractEvent | null => EventRow.safeParse(row).data ?? null;

/**
 * "ready": the client can accept the contract, but may not have the link yet. "ended": the business gave notice on a
 * signed contract.
 */
export type ContractDisplayState =
  | 'draft'
  | 'ready'
  | 'sent'
  | 'viewed'
  | 'signed'
  | 'client_cancelled'
  | 'ended'
  | 'withdrawn';

export function contractDisplayState(contract: Contract): ContractDisplayState {
  const { status } = contract;
  if (status === 'sent') {
    if (contract.viewed_at) return 'viewed';
    return contract.sent_at ? 'sent' : 'ready';
  }
  if (status !== 'cancelled') return status;
  if (contract.cancelled_by === 'client') return 'client_cancelled';
  return contract.signed_at ? 'ended' : 'withdrawn';
}

const RANKS: Record<Exclude<Row<'contracts'>['status'], 'cancelled'>, number> = {
  signed: 4,
  sent: 3,
  draft: 2,
};

const rankOf = ({ status, signed_at }: Contract): number =>
  status === 'cancelled' ? Number(!!signed_at) : RANKS[status];

const lastChangeOf = (contract: Contract): string =>
  contract.cancelled_at || contract.signed_at || contract.created_at;

/** A contract that was written for an offer belongs to the season that came of it. */
const isForPlan = ({ seasonal_plan_id, origin_quote_id }: Contract, plan: ContractPlanSeed): boolean =>
  seasonal_plan_id
    ? seasonal_plan_id === plan.id
    : origin_quote_id !== null && origin_quote_id === plan.origin_quote_id;

/** The contract to show for a seasonal plan: a signed one first, then a sent one, a draft, and a cancelled one. */
export function contractForPlan(contracts: readonly Contract[], plan: ContractPlanSeed): Contract | null {
  const candidates = contracts.filter((contract) => isForPlan(contract, plan));
  return candidates.reduce<Contract | null>((best, contract) => {
    if (!best) return contract;
    const lead = rankOf(contract) - rankOf(best);
    return lead > 0 || (lead === 0 && lastChangeOf(contract) > lastChangeOf(best)) ? contract : best;
  }, null);
}

/** Where a contract differs from its plan. Empty for an uploaded PDF, which the app can't read. */
export function contractPlanMismatches({ source, terms }: Contract, plan: ContractPlanSeed): PlanMismatch[] {
  if (source === 'upload') return [];
  return terms ? planMismatches(terms, plan) : ['unreadable'];
}

/** The page on which a client reads and accepts the contract; null without a usable token. */
export function buildContractViewUrl(token: unknown): string | null {
  const known = typeof token === 'string' ? token.trim() : '';
  return known ? `${buildSettings.siteUrl()}/contract?t=${encodeURIComponent(known)}` : null;
}
