import { t } from '@/i18n/messages';
import { files } from '@/platform/files';
import { pictures } from '@/platform/pictures';
import { MAX_BASE64_LENGTH, SourceRefused } from './limits';

export type PhotoOrigin = 'camera' | 'gallery';

const SENT_AS = { maxWidth: 2200, quality: 0.8 };

/** Lets the user take or choose photos, at most `room`. Returns their URIs. */
export async function pickPhotos(origin: PhotoOrigin, room: number): Promise<string[]> {
  const { granted } = await pictures[origin].askPermission();
  if (!granted) {
    throw new SourceRefused(
      t(origin === 'camera' ? 'jobCard.cameraPermissionBody' : 'jobCard.galleryPermissionBody'),
    );
  }
  if (origin === 'gallery') return pictures.pickSeveral({ quality: 1, limit: room });
  const taken = await pictures.camera.pick({ quality: 1 });
  return taken ? [taken.uri] : [];
}

/** The photo as a data URL, or null if it is empty. If it can't be made smaller, it is sent as it is. */
export async function readPhoto(uri: string): Promise<string | null> {
  const base64 = await pictures
    .toJpeg(uri, SENT_AS)
    .then((smaller) => files.base64At(smaller))
    .catch(() => files.base64At(uri));
  if (!base64) return null;
  const dataUrl = `data:image/jpeg;base64,${base64}`;
  if (dataUrl.length > MAX_BASE64_LENGTH) throw new SourceRefused(t('clients.importPhotoTooLarge'));
  return dataUrl;
}
