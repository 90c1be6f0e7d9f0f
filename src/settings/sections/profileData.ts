import { getClient } from '@/core/backend/state';
import { dataOf, withTimeout } from '@/core/net';
import { files } from '@/platform/files';

const COUNTRY_MS = 8000;
const UPLOAD_MS = 60_000;

export async function saveCountry(code: string): Promise<void> {
  const saved = await dataOf(getClient().rpc('set_business_country', { p_country: code }), COUNTRY_MS);
  if (saved !== code) throw new Error('Country save was not confirmed');
}

/** Stores the picture as the business's logo, and returns its public address. */
export async function saveLogo(businessId: string, picture: { uri: string; type: string }): Promise<string> {
  const client = getClient();
  const logos = client.storage.from('logos');
  // The path is the same for each type of image.
  const path = `${businessId}/logo.jpg`;
  const image = await files.bytesAt(picture.uri);
  const upload = logos.upload(path, image, { contentType: picture.type, upsert: true });
  const { error } = await withTimeout(upload, UPLOAD_MS);
  if (error) throw error;
  // Without a new query string, browsers and mail programs would go on showing the old logo.
  const logo_url = `${logos.getPublicUrl(path).data.publicUrl}?v=${Date.now()}`;
  await dataOf(client.from('profiles').update({ logo_url }).eq('id', businessId).select('id').single());
  return logo_url;
}
