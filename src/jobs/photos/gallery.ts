import { toast, toastError } from '@/core/dialogs';
import { logger } from '@/core/logging/logger';
import { t } from '@/i18n/messages';
import { files } from '@/platform/files';
import type { FilePath } from '@/platform/files/types';
import { findGallery } from '@/platform/gallery';
import { pictures } from '@/platform/pictures';

export function canSaveToGallery(): boolean {
  try {
    return findGallery() !== null;
  } catch {
    return false;
  }
}

/** If Android ended the app while the camera was open, saves the photo to the gallery, where the user can pick it. */
export async function rescueLostPhoto(): Promise<void> {
  const photo = await pictures.takeLost().catch(() => null);
  if (!photo) return;
  if ((await savePhotoToGallery(photo)) === 'saved') toast(t('jobCard.lostPhotoInGallery'));
  else toastError(t('jobCard.lostPhotoGone'));
}

/** Saves the picture behind a link into the phone's gallery. "denied": the user didn't allow it. */
export async function savePhotoToGallery(link: string): Promise<'saved' | 'denied' | 'failed'> {
  const copy: FilePath = `cache/tavrel_photo_${Date.now()}.jpg`;
  try {
    const gallery = findGallery();
    if (!gallery) return 'failed';
    if (!(await gallery.askPermission())) return 'denied';
    await files.copy(link, copy);
    await gallery.add(copy);
    logger.logEvent('photo_saved_to_gallery');
    return 'saved';
  } catch (error) {
    const message = (error as Partial<Error> | null)?.message || 'unknown';
    logger.logEvent('photo_gallery_save_fail', { error: message.slice(0, 80) });
    return 'failed';
  } finally {
    files.remove(copy).catch(() => {});
  }
}
