import { getClient } from '@/core/backend/state';
import { countedOf, dataOf } from '@/core/net';
import { getUserSafe } from '@/core/session';
import type { DeletionAnswer } from './DeleteReasonStep';

const DELETION_MS = 20_000;

/** How much a business would lose. */
export type OwnCounts = Record<'clients' | 'jobs' | 'invoices', number>;

/** What can't be counted is 0: nobody is kept from deleting their account by that. */
export async function countOwnRecords(): Promise<OwnCounts> {
  const userId = await getUserSafe().then(
    ({ data }) => data.user?.id,
    () => undefined,
  );
  if (!userId) return { clients: 0, jobs: 0, invoices: 0 };
  const rowsOf = (table: keyof OwnCounts) =>
    getClient().from(table).select('id', { count: 'exact', head: true }).eq('user_id', userId);
  const counted = (rows: ReturnType<typeof rowsOf>) =>
    countedOf(rows).then(
      ({ count }) => count,
      () => 0,
    );
  const [clients, jobs, invoices] = await Promise.all([
    counted(rowsOf('clients').not('archived', 'is', true)),
    counted(rowsOf('jobs').not('archived', 'is', true)),
    counted(rowsOf('invoices')),
  ]);
  return { clients, jobs, invoices };
}

/** An owner's business goes with it. Sent again, it succeeds. */
export const deleteOwnAccount = ({ reason, details }: DeletionAnswer): Promise<unknown> =>
  dataOf(
    getClient().rpc('delete_user_account', { p_reason: reason ?? 'other', p_details: details.trim() }),
    DELETION_MS,
  );
