import type { SupabaseClient } from '@supabase/supabase-js';
import type { Business } from './records.ts';

type LogoOwner = Pick<Business, 'id' | 'logo_url'>;

/** The PDF that an owner's mailbox sends along has to be there within 5 s. */
const READING_MS = 2000;

/** Members can write any address into the row. Only a picture that lies in the business's own folder here counts. */
function pathOf({ id, logo_url }: LogoOwner): string | undefined {
  const path = logo_url?.split('/logos/')[1];
  return path?.startsWith(`${id}/`) && /^[\w-]+\/[\w-]+\.jpg$/.test(path) ? path : undefined;
}

/** Where clients see the business's logo; null without one. */
export function logoUrlOf(server: SupabaseClient, business: LogoOwner): string | null {
  const path = pathOf(business);
  return path ? server.storage.from('logos').getPublicUrl(path).data.publicUrl : null;
}

/** The picture itself. Null also when it is gone or takes too long: the document goes without it. */
export async function readLogo(server: SupabaseClient, business: LogoOwner): Promise<Uint8Array | null> {
  const path = pathOf(business);
  if (!path) return null;
  const signal = AbortSignal.timeout(READING_MS);
  const { data } = await server.storage.from('logos').download(path, {}, { signal });
  return data && new Uint8Array(await data.arrayBuffer());
}
