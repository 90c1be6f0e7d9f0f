import type { SupabaseClient } from '@supabase/supabase-js';
import type { Invoice } from './records.ts';

/** The paths of the photos that the business shares with the client, oldest first. */
export async function sharedPhotoPaths(server: SupabaseClient, { id }: Invoice): Promise<string[]> {
  const { data } = await server.rpc('shared_photos', { p_invoice_id: id }).throwOnError();
  // Members write these paths, and the server could sign any: they must stay in the business's folder.
  return (data as string[]).filter((path) => !path.split('/').includes('..')).reverse();
}
