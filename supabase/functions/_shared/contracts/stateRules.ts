import { addBusinessDays } from './businessDays.ts';
import type { DayText } from './days.ts';
import { stateCode } from './serviceState.ts';

/** What a state asks of a contract that is signed at the buyer's home. */
export interface StateContractRule {
  /** Business days in which the buyer can cancel. */
  coolingDays: number;
  /** Null where refunds are due within ten business days. */
  refundCalendarDays: 10 | null;
  sellerSignatureRequired: boolean;
  /** The state's own paragraph in the notice of cancellation; empty where it has none. */
  noteEn: string;
  noteEs: string;
}

const DEFAULT_STATE_CONTRACT_RULE: StateContractRule = {
  coolingDays: 3,
  refundCalendarDays: null,
  sellerSignatureRequired: false,
  noteEn: '',
  noteEs: '',
};

const STATE_CONTRACT_RULES = new Map<string, StateContractRule>([
  ['CA', { ...DEFAULT_STATE_CONTRACT_RULE, coolingDays: 5, refundCalendarDays: 10 }],
  ['FL', { ...DEFAULT_STATE_CONTRACT_RULE, refundCalendarDays: 10 }],
  ['OH', { ...DEFAULT_STATE_CONTRACT_RULE, sellerSignatureRequired: true }],
]);

export const stateContractRule = (state: unknown): StateContractRule =>
  STATE_CONTRACT_RULES.get(stateCode(state)) ?? DEFAULT_STATE_CONTRACT_RULE;

/** The last day on which the buyer can cancel, until its midnight. */
export const coolingOffDeadline = (day: DayText): string | null => addBusinessDays(day, 3);

export const coolingOffDeadlineForState = (day: DayText, state: string | null | undefined): string | null =>
  addBusinessDays(day, stateContractRule(state).coolingDays);
