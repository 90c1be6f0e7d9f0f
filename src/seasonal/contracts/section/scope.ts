import type { Contract } from '../contractRow';

/** One seasonal agreement: its plan, the offer before it, or both. */
export interface ContractScope {
  planId?: string | null;
  quoteId?: string | null;
}

export const contractInScope = (contract: Contract, { planId, quoteId }: ContractScope): boolean =>
  (!!planId && contract.seasonal_plan_id === planId) || (!!quoteId && contract.origin_quote_id === quoteId);
