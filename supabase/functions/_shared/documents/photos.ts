import type { SupabaseClient } from '@supabase/supabase-js';
import type { Invoice } from './records.ts';

/** Photos that were shared before their visits were invoiced together can be more. */
const MOST_PHOTOS = 20;

/**
 * Where the photos lie that the business shares with the client: the invoice's own, and those of its visits. More work
 * that was booked onto the invoice has no other, unless it had to get one of its own.
 */
export async function sharedPhotoPaths(server: SupabaseClient, { id, user_id }: Invoice): Promise<string[]> {
  const shared = (columns: string) =>
    server
      .from('job_photos')
      .select<string, { storage_path: string }>(columns)
      .match({ business_id: user_id, shared_with_client: true })
      .order('created_at')
      .limit(MOST_PHOTOS)
      .throwOnError();
  const isMoreWork = `invoice_id.is.null,bill_to_invoice_id.eq.${id},archived.is.false`;
  const [ofVisits, own] = await Promise.all([
    shared('storage_path, jobs!inner(id)').or(`invoice_id.eq.${id},and(${isMoreWork})`, {
      referencedTable: 'jobs',
    }),
    shared('storage_path').eq('invoice_id', id),
  ]);
  return (
    [...ofVisits.data, ...own.data]
      .map(({ storage_path }) => storage_path)
      // Members write the path, and the server may sign any: it must stay in the business's folder.
      .filter((path) => !path.split('/').includes('..'))
      .slice(0, MOST_PHOTOS)
  );
}
