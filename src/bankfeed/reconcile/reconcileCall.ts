import { getClient } from '@/core/backend/state';
import { isRecord } from '@/core/json';
import { functionRefusalOf, replyOf } from '@/core/net';
import type { SettleChoice } from '../../../supabase/functions/_shared/bank/types';
import { CURRENCIES, normalizeBusinessCountry } from '../../../supabase/functions/_shared/country';
import { reconcileMessage } from './messages';

const USUAL_MS = 65_000;

/** A call that failed. Its message is for the user. */
export class ReconcileCallError extends Error {
  code?: string;
  /** How the payment was recorded before, if it is refused for that reason. Not validated. */
  settled?: unknown;
  /** No clear answer came, so the request may have been carried out. */
  transport: boolean;

  constructor(answer?: Record<string, unknown>) {
    const code = typeof answer?.code === 'string' && answer.code ? answer.code : undefined;
    super(reconcileMessage(code));
    this.code = code;
    this.settled = answer?.settled;
    this.transport = !code;
  }
}

/** Calls a function for bank statements. Throws unless it reports success. */
export async function invoke(
  name: 'reconcile-statement' | 'confirm-statement-payment',
  body: object,
  limit = USUAL_MS,
): Promise<Record<string, unknown>> {
  let answer: unknown;
  try {
    answer = await replyOf(getClient().functions.invoke(name, { body }), limit);
  } catch (failure) {
    throw new ReconcileCallError(functionRefusalOf(failure)?.body);
  }
  if (!isRecord(answer)) throw new ReconcileCallError();
  if (answer.success !== true) throw new ReconcileCallError(answer);
  return answer;
}

const SETTLED_MODES = ['full', 'discount', 'job', 'income', 'exact'] as const satisfies (
  | SettleChoice
  | 'exact'
)[];

export interface SettledElsewhere {
  mode: (typeof SETTLED_MODES)[number];
  amountCents: number;
}

/** Returns how the payment was already recorded, by another phone or an earlier try. Null for other failures. */
export function settledElsewhere(code?: string, settled?: unknown): SettledElsewhere | null {
  if (code !== 'reconcile_settle_conflict' || !isRecord(settled)) return null;
  const mode = SETTLED_MODES.find((known) => known === settled.mode);
  const { amountCents } = settled;
  return mode && typeof amountCents === 'number' && Number.isFinite(amountCents)
    ? { mode, amountCents }
    : null;
}

/** The currency in which the statement must be. Empty for an unknown country. */
export function reconciliationCurrency(code: string | null): string {
  const country = normalizeBusinessCountry(code);
  return country ? CURRENCIES[country] : '';
}
