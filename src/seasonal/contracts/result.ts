/*
 * Gives contract calls one way to fail: `resultOf` runs a call and turns whatever it throws into a
 * code. A `ContractError` keeps its own code, a missing table gets the code that the caller chose,
 * and `codeOf` sorts the rest into offline, forbidden or failed.
 */
import { isMissingRelationError } from '@/core/dbErrors';
import { isOfflineFailure, messageOf } from '@/core/net';
import type { PlanMismatch } from '../../../supabase/functions/_shared/contracts/terms';
import type { CONTRACT_REFUSALS } from '../../../supabase/functions/_shared/contracts/wire';

/** Why something failed; `contractFailureText` puts it into words. */
export type ContractErrorCode =
  | (typeof CONTRACT_REFUSALS)[number]
  | 'business_timezone_missing'
  | 'offline'
  /** This business can't use contracts. */
  | 'unavailable'
  | 'too_large'
  | 'failed';

export interface ContractFailure {
  ok: false;
  code: ContractErrorCode;
  /** With "plan_mismatch": in which points the contract differs. */
  mismatches?: PlanMismatch[];
}

export type ContractResult<Value = void> = { ok: true; value: Value } | ContractFailure;

export class ContractError extends Error {
  code: ContractErrorCode;
  mismatches?: PlanMismatch[];

  constructor(code: ContractErrorCode, mismatches?: PlanMismatch[]) {
    super(code);
    this.code = code;
    this.mismatches = mismatches;
  }
}

/** Never throws. */
export async function resultOf<Value>(
  call: () => Promise<Value>,
  codeWithoutTable: ContractErrorCode = 'failed',
): Promise<ContractResult<Value>> {
  try {
    return { ok: true, value: await call() };
  } catch (error) {
    if (error instanceof ContractError) {
      const { code, mismatches } = error;
      return { ok: false, code, ...(mismatches && { mismatches }) };
    }
    return { ok: false, code: isMissingRelationError(error) ? codeWithoutTable : codeOf(error) };
  }
}

function codeOf(error: unknown): ContractErrorCode {
  // Lost connections are known partly by the words of their message, so "Network request failed"
  // counts as offline, whatever its capitals.
  if (isOfflineFailure(error) || /timed out|network|fetch|abort/i.test(messageOf(error))) return 'offline';
  // `Object` lets a thrown null or undefined be read too. 42501 is PostgreSQL's code for
  // insufficient privilege.
  return Object(error).code === '42501' ? 'forbidden' : 'failed';
}
