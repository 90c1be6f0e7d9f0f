import type { ContractLanguage, ContractParty } from './terms.ts';

export interface ContractSection {
  heading: string;
  paragraphs: string[];
}

/** Calendar days. The notice in an unsigned agreement has none yet. */
export interface NoticeDates {
  transactionDate?: string;
  deadline?: string;
}

export function renderCancellationNotice(
  _language: ContractLanguage | undefined,
  _business: Partial<ContractParty> | null | undefined,
  _dates: NoticeDates,
  _state: string | null | undefined,
): ContractSection {
  throw new Error('not built yet');
}
