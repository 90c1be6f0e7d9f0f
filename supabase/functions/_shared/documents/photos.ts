import type { Server } from '../clients.ts';
import type { Invoice } from './records.ts';

/** The paths of the photos that the business shares with the client, oldest first. */
export async function sharedPhotoPaths(server: Server, { id }: Invoice): Promise<string[]> {
  const { data } = await server.rpc('shared_photos', { p_invoice_id: id }).throwOnError();
  // Members write these paths. With "..", they could lead to another business's photos.
  return (data as string[]).filter((path) => !path.split('/').includes('..')).reverse();
}
