import type { RenderedContract } from './render.ts';
import type { ContractLanguage } from './terms.ts';

// The requests and answers between a contract's web page and the function `contract-page`. All days are in the
// business's time zone.

export const MOST_NAME_LETTERS = 160;

export type ContractPageRequest =
  | { action: 'read'; token: string }
  /** `name` is the signature. */
  | { action: 'accept'; token: string; name: string }
  | { action: 'cancel'; token: string };

/** "ended": the business gave notice. "cancelled": the client made use of their right to cancel. */
export type ContractStanding = 'open' | 'signed' | 'withdrawn' | 'ended' | 'cancelled';

export interface ContractPage {
  language: ContractLanguage;
  standing: ContractStanding;
  seller: string;
  /** The address of the business's logo. */
  logo: string | null;
  /** The text as sent. Once signed, its notice of cancellation has the day of signing and the last day to cancel. */
  document: RenderedContract;
  /** The business's own agreement, if it uploaded one. */
  pdf: { name: string; url: string } | null;
  signature: { name: string; day: string } | null;
  /** The last day on which the client can cancel without penalty; null when they can't. */
  canCancelUntil: string | null;
  /** When the client cancelled, or the last day of service. */
  endDay: string | null;
}

export type ContractReadAnswer =
  | ({ success: true } & ContractPage)
  | { success: false; code: 'not_found' | 'internal_error' };

/** A repeated request succeeds too. */
export type ContractPageAnswer =
  | { success: true }
  | {
      success: false;
      /** "closed": the contract can no longer be accepted, or cancelled. */
      code: 'not_found' | 'closed' | 'invalid_request' | 'internal_error';
    };
