import { getClient } from '@/core/backend/state';
import type { Insert, Json, Row, Update } from '@/core/database';
import { isMissingRelationError } from '@/core/dbErrors';
import { changesOf, saveEdit, type ColumnGroup } from '@/core/edits';
import { DataError, dataOf, isDuplicateKey, withTimeout } from '@/core/net';
import { randomUuid } from '@/platform/uuid';
import type { ContractTerms } from '../../../supabase/functions/_shared/contracts/terms';
import {
  type Contract,
  CONTRACT_SELECT,
  type ContractEvent,
  toContractEvent,
  toContractRow,
} from './contractRow';
import { ContractError, type ContractResult, resultOf } from './result';

// Clients' contracts in the database, their drafts, and the business's own PDFs. Nothing here throws.
// `contractActions.ts` sends them, and does what comes after that.

const CONTRACT_DOCUMENTS_BUCKET = 'contract-documents';
export const CONTRACT_PDF_MAX_BYTES = 10 * 1024 * 1024;

const CHECK_MS = 8000;
const CALL_MS = 10_000;
const UPLOAD_MS = 60_000;
const LINK_SECONDS = 600;
const MOST_CONTRACTS = 50;
const MOST_EVENTS = 100;
const MOST_TITLE_LETTERS = 160;
const MOST_FILE_NAME_LETTERS = 200;

const contractRows = () => getClient().from('contracts');
const documents = () => getClient().storage.from(CONTRACT_DOCUMENTS_BUCKET);

/** Whether the business can write contracts. The backend finds the business itself. */
export async function probeContracts(_businessId: string): Promise<'present' | 'missing' | 'unknown'> {
  try {
    const isAvailable = await dataOf(getClient().rpc('contracts_available'), CHECK_MS);
    return isAvailable === true ? 'present' : 'missing';
  } catch (error) {
    return isMissingRelationError(error) ? 'missing' : 'unknown';
  }
}

/** The newest first. */
export const listClientContracts = (
  businessId: string,
  clientId: string,
): Promise<ContractResult<Contract[]>> =>
  resultOf(async () => {
    const ofClient = contractRows()
      .select(CONTRACT_SELECT)
      .eq('user_id', businessId)
      .eq('client_id', clientId)
      .order('created_at', { ascending: false })
      .limit(MOST_CONTRACTS);
    return (await dataOf(ofClient, CALL_MS)).map(toContractRow).filter((contract) => contract !== null);
  }, 'unavailable');

/** Null if the contracts can't be read. */
export async function businessHasAnyContract(businessId: string): Promise<boolean | null> {
  try {
    const rows = await dataOf(contractRows().select('id').eq('user_id', businessId).limit(1), CHECK_MS);
    return rows.length > 0;
  } catch {
    return null;
  }
}

/** The oldest first. */
export const listContractEvents = (contractId: string): Promise<ContractResult<ContractEvent[]>> =>
  resultOf(async () => {
    const ofContract = getClient()
      .from('contract_events')
      .select('id, kind, channel, detail, created_at')
      .eq('contract_id', contractId)
      .order('created_at')
      .limit(MOST_EVENTS);
    return (await dataOf(ofContract, CALL_MS)).map(toContractEvent).filter((event) => event !== null);
  });

/** A link to one of the business's PDFs, which works for ten minutes. Null if the link can't be created. */
export async function contractDocumentUrl(path: string): Promise<string | null> {
  try {
    const { data } = await withTimeout(documents().createSignedUrl(path, LINK_SECONDS), CALL_MS);
    return data?.signedUrl ?? null;
  } catch {
    return null;
  }
}

export interface DraftChanges {
  title: string;
  /** If one of these is missing, its column stays as it is. */
  terms?: ContractTerms;
  seasonalPlanId?: string | null;
  /** The seasonal offer for which it is written. */
  originQuoteId?: string | null;
}

interface NewDraft extends DraftChanges {
  /** To repeat a call whose answer was lost, pass the same `id` again, and `tries`. */
  id?: string;
  businessId: string;
  clientId: string;
  terms: ContractTerms;
}

export interface NewTemplateDraft extends NewDraft {
  seasonalPlanId: string | null;
}

/**
 * `tries`: all that this phone has tried to save as this draft. If the stored draft equals one of them, nobody else has
 * changed it.
 */
export const createTemplateDraft = (
  draft: NewTemplateDraft,
  tries?: DraftChanges[],
): Promise<ContractResult<Contract>> =>
  resultOf(() => insertDraft({ ...newRow(draft), source: 'template' }, tries), 'unavailable');

export interface NewUploadDraft extends NewDraft {
  base64Pdf: string;
  fileName: string;
}

export const createUploadDraft = (
  draft: NewUploadDraft,
  decode: (base64: string) => Uint8Array<ArrayBuffer>,
  tries?: DraftChanges[],
): Promise<ContractResult<Contract>> =>
  resultOf(async () => {
    const pdf = decode(draft.base64Pdf);
    if (pdf.length > CONTRACT_PDF_MAX_BYTES) throw new ContractError('too_large');
    const row = newRow(draft);
    const path = `${draft.businessId}/contracts/${row.id.replace(/-/g, '')}.pdf`;
    const options = { contentType: 'application/pdf', upsert: false };
    const { error } = await withTimeout(documents().upload(path, pdf, options), UPLOAD_MS);
    if (error && !isStoredAlready(error)) throw error;
    try {
      const document_name = cutToLength(draft.fileName, MOST_FILE_NAME_LETTERS);
      return await insertDraft({ ...row, source: 'upload', document_path: path, document_name }, tries);
    } catch (failure) {
      // If the database's answer was lost, the draft may have been saved, so its document stays.
      if (failure instanceof DataError && failure.code) await removeDocument(path);
      throw failure;
    }
  }, 'unavailable');

/** An earlier try has already stored the PDF. */
const isStoredAlready = (error: object): boolean => 'statusCode' in error && error.statusCode === '409';

const newRow = (draft: NewDraft) => ({
  id: draft.id ?? randomUuid(),
  user_id: draft.businessId,
  client_id: draft.clientId,
  ...columnsOf(draft),
});

function columnsOf({ title, terms, seasonalPlanId, originQuoteId }: DraftChanges) {
  return {
    title: cutToLength(title, MOST_TITLE_LETTERS),
    ...(terms && { terms: terms as unknown as Json }),
    ...(seasonalPlanId !== undefined && { seasonal_plan_id: seasonalPlanId }),
    ...(originQuoteId !== undefined && { origin_quote_id: originQuoteId }),
  };
}

async function insertDraft(
  row: Insert<'contracts'> & { id: string },
  tries: DraftChanges[] = [],
): Promise<Contract> {
  try {
    return contractIn(await dataOf(contractRows().insert(row).select(CONTRACT_SELECT).single(), CALL_MS));
  } catch (failure) {
    if (!isDuplicateKey(failure)) throw failure;
    const { id, user_id, title, terms, seasonal_plan_id, origin_quote_id } = row;
    const landed = contractRows().select(CONTRACT_SELECT).match({ id, user_id });
    const stored = toContractRow(await dataOf(landed.maybeSingle(), CALL_MS));
    const isOurs = stored && tries.some((tried) => holds(stored, columnsOf(tried)));
    if (!isOurs) throw new ContractError('draft_changed');
    return changeDraft(user_id, stored, { title, terms, seasonal_plan_id, origin_quote_id });
  }
}

function contractIn(row: unknown): Contract {
  const contract = toContractRow(row);
  if (!contract) throw new ContractError('failed');
  return contract;
}

/** Saved together: a mix of two versions would be a text that nobody wrote. */
const DRAFT: ColumnGroup<'contracts'> = {
  columns: ['title', 'terms', 'seasonal_plan_id', 'origin_quote_id'],
  show: ({ title }) => title,
};

/**
 * Changes the opened draft. `sendContract` expects the returned `updated_at`. "draft_changed": the draft was sent or
 * deleted meanwhile, or a colleague has changed it, and the user didn't choose their own version.
 */
export const updateDraft = (
  businessId: string,
  draft: Contract,
  changes: DraftChanges,
): Promise<ContractResult<Contract>> => resultOf(() => changeDraft(businessId, draft, columnsOf(changes)));

async function changeDraft(
  businessId: string,
  draft: Contract,
  columns: Update<'contracts'>,
): Promise<Contract> {
  const key = { id: draft.id, user_id: businessId, status: 'draft' as const };
  // Before sending, the user must learn if a colleague has changed the draft. `saveEdit` only looks for that if it has
  // columns to save, so unchanged ones are saved too.
  const edit = { changes: columns, together: [DRAFT], ms: CALL_MS };
  const loaded = draft as Partial<Row<'contracts'>>;
  const saved = await saveEdit('contracts', key, { loaded, ...edit }).catch((failure) => {
    if (Object(failure).code === 'PGRST116') return null;
    throw failure;
  });
  const contract = saved && contractIn(saved);
  if (!contract || !holds(contract, columns)) throw new ContractError('draft_changed');
  return contract;
}

const holds = (contract: Contract, columns: object): boolean =>
  !Object.keys(changesOf(columns, contract)).length;

/** Also deletes its PDF. "not_found": the draft was sent or deleted meanwhile. */
export const deleteDraft = (
  businessId: string,
  { id, document_path }: Pick<Contract, 'id' | 'document_path'>,
): Promise<ContractResult> =>
  resultOf(async () => {
    const deleted = contractRows()
      .delete()
      .eq('id', id)
      .eq('user_id', businessId)
      .eq('status', 'draft')
      .select('id');
    if (!(await dataOf(deleted, CALL_MS)).length) throw new ContractError('not_found');
    if (document_path) await removeDocument(document_path);
  });

/** A leftover file does no harm. */
const removeDocument = (path: string): Promise<unknown> =>
  withTimeout(documents().remove([path]), CALL_MS).catch(() => {});

/** The database refuses half an emoji. */
export const cutToLength = (text: string, most: number) =>
  text.slice(0, most).replace(/[\uD800-\uDBFF]$/, '');
