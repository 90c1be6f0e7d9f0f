import { getClient } from '@/core/backend/state';
import { isRecord } from '@/core/json';
import { dataAndCountOf, dataOf } from '@/core/net';
import { canSeeFinances } from '@/core/permissions';
import { SETTLED_ACTIONS } from '../../supabase/functions/_shared/bank/types';

// What in the bank feed waits for the owner.

const WAIT_MS = 8000;

export interface BankFeedAttention {
  /** Lines for which the owner must say which invoice they paid. */
  needsYes: number;
  /** Matched lines that the bank took back. */
  reversed: number;
  /** Connections that have to be linked again, or fail to sync. */
  broken: number;
  connections: number;
  lastSyncedAt: string | null;
}

export function parseBankFeedAttention(answer: unknown): BankFeedAttention | null {
  if (!isRecord(answer)) return null;
  return {
    needsYes: wholeOf(answer.needs_yes),
    reversed: wholeOf(answer.reversed),
    broken: wholeOf(answer.broken),
    connections: wholeOf(answer.connections),
    lastSyncedAt: typeof answer.last_synced_at === 'string' ? answer.last_synced_at : null,
  };
}

const wholeOf = (value: unknown): number =>
  typeof value === 'number' && Number.isFinite(value) ? Math.max(0, Math.floor(value)) : 0;

/** Null if the read fails, and for members who may not see finances. */
export async function loadBankFeedAttention(): Promise<BankFeedAttention | null> {
  if (!canSeeFinances()) return null;
  try {
    return parseBankFeedAttention(await dataOf(getClient().rpc('get_bank_feed_attention'), WAIT_MS));
  } catch {
    return null; // the caller then counts the rows
  }
}

interface BankFeedBadge {
  count: number;
  /** A bank must be linked again, or fails to sync. */
  alert: boolean;
  isLinked: boolean;
}

export const bankFeedBadge = (attention: BankFeedAttention | null): BankFeedBadge => ({
  count: attention ? attention.needsYes + attention.reversed : 0,
  alert: !!attention && attention.broken > 0,
  isLinked: !!attention && attention.connections > 0,
});

/**
 * For when `loadBankFeedAttention` returns null. Also counts payments from before the bank was linked. Throws if the
 * rows can't be read either.
 */
export async function countBankFeedAttention(businessId: string): Promise<BankFeedBadge> {
  const received = () =>
    getClient()
      .from('bank_feed_transactions')
      .select('id', { count: 'exact', head: true })
      .eq('user_id', businessId)
      .gt('amount_cents', 0);
  const asking = received().in('match_action', ['best_guess', 'review']).neq('status', 'void');
  const reversed = received().in('match_action', SETTLED_ACTIONS).eq('match_reason', 'reversed');
  const banks = getClient()
    .from('bank_feed_connections')
    .select('status, sync_error')
    .eq('user_id', businessId);

  const [asked, takenBack, connections] = await Promise.all([
    dataAndCountOf(asking, WAIT_MS),
    dataAndCountOf(reversed, WAIT_MS),
    dataOf(banks, WAIT_MS),
  ]);
  return {
    count: asked.count + takenBack.count,
    alert: connections.some(
      ({ status, sync_error }) =>
        status === 'inactive' || (status === 'active' && !!sync_error && sync_error !== 'incomplete'),
    ),
    isLinked: connections.some(({ status }) => status !== 'disconnected'),
  };
}
