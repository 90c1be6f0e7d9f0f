import type { PlanMismatch, TermsProblem } from './terms.ts';

// What the app and `contract-actions` tell each other.

export type ContractChannel = 'sms' | 'email' | 'both' | 'share';

/** Locks a draft's terms and opens its page to the client, or sends a sent contract once more. */
export interface SendRequest {
  action: 'send';
  contract_id: string;
  channel: ContractChannel;
  /** The `updated_at` of the draft that the member read. Null for a sent contract. */
  expected_updated_at: string | null;
}

/** Withdraws a sent contract, or gives notice on a signed one. */
export interface CancelRequest {
  action: 'cancel';
  contract_id: string;
  /**
   * The status that the member saw. If the client has signed since, the request is refused: it would end a signed
   * contract.
   */
  expected_status?: 'sent' | 'signed';
}

/** Tells what happened to a message that a member sends to the client from the phone's own apps. */
export interface HandoffRequest {
  action: 'handoff';
  contract_id: string;
  /** "copy" is the signed copy, "closed" the news that the contract was withdrawn or ends. */
  purpose: 'invite' | 'copy' | 'closed';
  channel: 'sms' | 'share';
  /** An invitation that is "confirmed" or "shared" counts as sent. */
  outcome: 'opened' | 'confirmed' | 'shared' | 'dismissed';
}

export interface LinkPlanRequest {
  action: 'link';
  contract_id: string;
  plan_id: string;
}

export interface LinkQuoteRequest {
  action: 'link_quote';
  contract_id: string;
  quote_id: string;
}

export type ContractRequest =
  | SendRequest
  | CancelRequest
  | HandoffRequest
  | LinkPlanRequest
  | LinkQuoteRequest;

export interface SendAnswer {
  success: true;
  /** The contract's page. */
  url: string;
  /**
   * "queued": the e-mail will be sent later. "attention": it may never arrive. "unknown": it may have been sent. Null
   * if no e-mail was requested.
   */
  email: 'sent' | 'queued' | 'attention' | 'unknown' | null;
}

export interface CancelAnswer {
  success: true;
  /** The e-mail that tells the client about the cancellation. "none": the client got no e-mail. */
  client_notice: 'sent' | 'queued' | 'none';
  url: string | null;
  /** The last day of service. Null for a PDF, and for a contract that was withdrawn. */
  effective_end_date: string | null;
}

export const CONTRACT_REFUSALS = [
  'not_found',
  /** The contract's status doesn't allow it. */
  'not_sendable',
  /** The draft was changed or sent since the member read it. */
  'draft_changed',
  'client_email_missing',
  'email_failed',
  'terms_incomplete',
  'document_missing',
  'plan_mismatch',
  /** Only a template's terms can be compared with a plan. */
  'plan_unverifiable',
  'too_soon',
  'forbidden',
] as const;

export interface ContractRefused {
  success: false;
  code: (typeof CONTRACT_REFUSALS)[number] | 'contracts_unavailable' | 'invalid_request' | 'internal_error';
  /** Only for "terms_incomplete". */
  missing?: (TermsProblem | 'business_timezone')[];
  /** Only for "plan_mismatch". */
  mismatches?: PlanMismatch[];
}

/** `{ success: true }` answers requests to hand off or to link. */
export type ContractAnswer = SendAnswer | CancelAnswer | { success: true } | ContractRefused;
