import { getClient } from '@/core/backend/state';
import { DataError, withTimeout } from '@/core/net';

/** Cancels what was billed for deleted jobs, unless money has moved. Empty ids are left out. */
export async function voidInvoicesForDeletedJobs(invoiceIds: (string | null | undefined)[]): Promise<void> {
  const ids = invoiceIds.filter((id) => !!id) as string[];
  if (!ids.length) return;
  const call = getClient()
    .from('invoices')
    .update({ status: 'void' })
    .in('id', ids)
    .not('status', 'in', '(paid,processing,refunded,disputed)');
  const answer = await withTimeout(call, 10_000, 'invoice void timed out');
  if (answer.error) throw new DataError(answer);
}
