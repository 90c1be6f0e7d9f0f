import type { ContractSection } from './cancellationNotice.ts';
import type { ContractLanguage, StoredTerms } from './terms.ts';

/** Marks the wording of the agreement that a client accepted. */
export const CONTRACT_TEMPLATE_VERSION = 'us_service_v1.5';

/** The agreement as the client reads it. */
export interface RenderedContract {
  title: string;
  sections: ContractSection[];
  /** Stands beside the signature. */
  acceptanceText: string;
}

export interface ContractSnapshot extends RenderedContract {
  version: string;
  language: ContractLanguage;
  source: 'template' | 'upload';
}

export function renderContract(_terms: StoredTerms): RenderedContract {
  throw new Error('not built yet');
}

export function renderUploadedContract(
  _title: string | null | undefined,
  _terms: StoredTerms,
): RenderedContract {
  throw new Error('not built yet');
}

export function buildSnapshot(
  _source: ContractSnapshot['source'],
  _title: string | null | undefined,
  _terms: StoredTerms,
): ContractSnapshot {
  throw new Error('not built yet');
}
