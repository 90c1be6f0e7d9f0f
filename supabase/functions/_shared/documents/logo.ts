import type { Server } from '../clients.ts';
import type { Business } from './records.ts';

type LogoOwner = Pick<Business, 'id' | 'logo_url'>;

/** An e-mail from the owner's mailbox waits only 5 seconds for the whole PDF. */
const READING_MS = 2000;

/** Owners can write any address into `logo_url`. Only a file in the business's own folder counts. */
function fileOf({ id, logo_url }: LogoOwner) {
  const [, path, version = ''] = /\/logos\/([\w-]+\/logo\.jpg)(\?v=\d+)?$/.exec(logo_url ?? '') ?? [];
  return path === `${id}/logo.jpg` ? { path, version } : null;
}

/** Where clients see the business's logo; null without one. */
export function logoUrlOf(server: Server, business: LogoOwner): string | null {
  const file = fileOf(business);
  return file && server.storage.from('logos').getPublicUrl(file.path).data.publicUrl + file.version;
}

/** The picture itself. Null also when it is gone or takes too long: the document goes without it. */
export async function fetchLogo(server: Server, business: LogoOwner): Promise<Uint8Array | null> {
  const file = fileOf(business);
  if (!file) return null;
  const signal = AbortSignal.timeout(READING_MS);
  const download = server.storage.from('logos').download(file.path, {}, { signal });
  // The download throws if the picture arrives only in part.
  const { data } = await download.catch(() => ({ data: null }));
  return data && new Uint8Array(await data.arrayBuffer());
}
