import type { SupabaseClient } from '@supabase/supabase-js';
import type { Env } from './answer.ts';
import type { ContractSection } from './contracts/cancellationNotice.ts';
import type { ContractSnapshot } from './contracts/render.ts';
import type { StoredTerms } from './contracts/terms.ts';
import type { Business, Client } from './documents/records.ts';

/** A row of `contracts`. */
export interface Contract {
  id: string;
  user_id: string;
  client_id: string;
  seasonal_plan_id: string | null;
  origin_quote_id: string | null;
  source: 'template' | 'upload';
  status: 'draft' | 'sent' | 'signed' | 'cancelled';
  title: string;
  /** Drafts can have any shape here. Once the terms are frozen, they have passed the checks for this `source`. */
  terms: StoredTerms | null;
  document_path: string | null;
  document_name: string | null;
  share_token: string;
  frozen_at: string | null;
  rendered: ContractSnapshot | null;
  rendered_sha256: string | null;
  sent_via: string | null;
  last_sent_at: string | null;
  send_count: number;
  viewed_at: string | null;
  signed_at: string | null;
  signed_zone: string | null;
  signed_name: string | null;
  signed_ip: string | null;
  signed_user_agent: string | null;
  cooling_off_ends_at: string | null;
  cooling_off_deadline: string | null;
  cancellation_notice: ContractSection | null;
  cancelled_at: string | null;
  cancelled_by: 'operator' | 'client' | null;
  effective_end_date: string | null;
  updated_at: string;
}

export interface ContractRecords {
  contract: Contract;
  business: Business;
  client: Client;
}

/**
 * Checks no rights: before you pass an `id`, check the caller. Everybody who has the `share_token` may read a contract
 * that was sent.
 */
export async function fetchContract(
  server: SupabaseClient,
  key: { id: string } | { share_token: string },
): Promise<ContractRecords | null> {
  const read = server
    .from('contracts')
    .select('*, business:profiles!contracts_user_id_fkey(*), client:clients(*)');
  const { data } = await read.match(key).maybeSingle().throwOnError();
  if (!data) return null;
  const { business, client, ...contract } = data;
  return { contract, business, client };
}

export interface ContractMail {
  id: string;
  fingerprint: 'invite' | 'closed';
  recipient: string;
  subject: string;
  body: string;
}

/**
 * Returns false, and changes nothing, if the contract has changed since it was read. A database trigger adds the
 * change's events to `contract_events`.
 */
export async function changeContract(
  server: SupabaseClient,
  { id, updated_at }: Contract,
  p_changes: Partial<Contract>,
  p_mail: ContractMail | null = null,
): Promise<boolean> {
  const change = server.rpc('change_contract', {
    p_contract_id: id,
    p_version: updated_at,
    p_changes,
    p_mail,
  });
  return (await change.throwOnError()).data;
}

const DOCUMENT_SECONDS = 24 * 3600;

/** A link to the business's own PDF, or null if the storage gives none. */
export async function uploadedContractUrl(server: SupabaseClient, path: string): Promise<string | null> {
  const { data } = await server.storage.from('contract-documents').createSignedUrl(path, DOCUMENT_SECONDS);
  return data?.signedUrl ?? null;
}

/** The page on which the client reads and accepts the contract. */
export const contractUrlOf = (env: Env, { share_token }: Contract): string =>
  `${env('SITE_URL')}/contract?t=${encodeURIComponent(share_token)}`;
