import { getClient } from '@/core/backend/state';
import { forgetOwnEvents } from '@/core/logging/remoteEvents';
import { dataAndCountOf, dataOf } from '@/core/net';
import { getUserSafe } from '@/core/session';
import type { DeletionAnswer } from './DeleteReasonStep';

const DELETION_MS = 20_000;

type Counted = 'clients' | 'jobs' | 'invoices';

/** How much a business would lose. */
export interface OwnCounts extends Record<Counted, number> {
  /** Money on the card account that the owner must pay out. Null when it could not be read. */
  balanceCents: number | null;
}

/** Records that can't be counted are 0: a failed count must not keep anybody from deleting their account. */
export async function countOwnRecords(): Promise<OwnCounts> {
  const userId = await getUserSafe().then(
    ({ data }) => data.user?.id,
    () => undefined,
  );
  if (!userId) return { clients: 0, jobs: 0, invoices: 0, balanceCents: null };
  const rowsOf = (table: Counted) =>
    getClient().from(table).select('id', { count: 'exact', head: true }).eq('user_id', userId);
  const counted = (rows: ReturnType<typeof rowsOf>) =>
    dataAndCountOf(rows).then(
      ({ count }) => count,
      () => 0,
    );
  const balance = dataOf(
    getClient()
      .from('profiles')
      .select('stripe_pending_balance_cents')
      .eq('id', userId)
      .eq('stripe_payout_interval', 'manual')
      .maybeSingle(),
  ).then(
    (profile) => profile?.stripe_pending_balance_cents ?? 0,
    () => null,
  );
  const [clients, jobs, invoices, balanceCents] = await Promise.all([
    counted(rowsOf('clients').not('archived', 'is', true)),
    counted(rowsOf('jobs').not('archived', 'is', true)),
    counted(rowsOf('invoices')),
    balance,
  ]);
  return { clients, jobs, invoices, balanceCents };
}

/** Deletes an owner's business too. Succeeds again if it is repeated. */
export async function deleteOwnAccount({ reason, details }: DeletionAnswer): Promise<void> {
  await forgetOwnEvents();
  await dataOf(
    getClient().rpc('delete_user_account', { p_reason: reason ?? 'other', p_details: details.trim() }),
    DELETION_MS,
  );
}
