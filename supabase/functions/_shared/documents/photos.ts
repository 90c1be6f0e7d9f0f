import type { SupabaseClient } from '@supabase/supabase-js';
import type { Invoice } from './records.ts';

/** Where the photos lie that the business shares with the client, oldest first. */
export async function sharedPhotoPaths(server: SupabaseClient, { id }: Invoice): Promise<string[]> {
  const { data } = await server.rpc('shared_photos', { p_invoice_id: id }).throwOnError();
  // Members write the path, and the server may sign any: it must stay in the business's folder.
  return (data as string[]).filter((path) => !path.split('/').includes('..')).reverse();
}
