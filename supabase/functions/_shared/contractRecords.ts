import type { Env } from './answer.ts';
import type { Server } from './clients.ts';
import type { ContractSection } from './contracts/cancellationNotice.ts';
import type { ContractSnapshot } from './contracts/render.ts';
import type { StoredTerms } from './contracts/terms.ts';
import type { Row } from './database.ts';
import type { Business, Client } from './documents/records.ts';

/** A row of `contracts`. */
export interface Contract extends Omit<Row<'contracts'>, 'terms' | 'rendered' | 'cancellation_notice'> {
  /** Drafts can have any shape here. Once the terms are frozen, they have passed the checks for this `source`. */
  terms: StoredTerms | null;
  rendered: ContractSnapshot | null;
  cancellation_notice: ContractSection | null;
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
  server: Server,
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
  server: Server,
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
export async function uploadedContractUrl(server: Server, path: string): Promise<string | null> {
  const { data } = await server.storage.from('contract-documents').createSignedUrl(path, DOCUMENT_SECONDS);
  return data?.signedUrl ?? null;
}

/** The page on which the client reads and accepts the contract. */
export const contractUrlOf = (env: Env, { share_token }: Contract): string =>
  `${env('SITE_URL')}/contract?t=${encodeURIComponent(share_token)}`;
