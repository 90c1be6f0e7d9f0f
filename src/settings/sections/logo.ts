import { humanizeDbError } from '@/core/dbErrors';
import { toastError } from '@/core/dialogs';
import { fetchSignedInUser } from '@/core/session';
import { t } from '@/i18n/messages';
import { permissionDeniedDialog } from '@/jobs/photos/pickers';
import { pictures } from '@/platform/pictures';
import { getExclusiveWork, noteExclusiveWork } from '../screen/exclusiveWork';
import { settingsStore } from '../screen/store';
import { saveLogo } from './profileData';

const QUALITY = 0.6;
/** As a PNG of this size even a photo has less than a megabyte. */
const LONGEST_SIDE = 600;
const MAY_BE_TRANSPARENT = /png|webp|gif/;

type Picked = Awaited<ReturnType<typeof pictures.gallery.pick>>;

export async function pickAndUploadLogo(): Promise<void> {
  try {
    const picture = await pickLogo();
    if (picture) await uploadLogo(picture);
  } catch (failure) {
    toastError(humanizeDbError(failure, t('settings.couldNotUploadLogo')));
  }
}

/** Null if no logo was chosen, or if the app is restarting. */
async function pickLogo(): Promise<Picked> {
  const isRestarting = () => getExclusiveWork().isRestarting;
  if (isRestarting()) return null;
  const { granted, canAskAgain } = await pictures.gallery.askPermission();
  if (isRestarting()) return null;
  if (!granted) {
    const message = t('settings.logoPermission');
    if (canAskAgain) toastError(message);
    else await permissionDeniedDialog(false, t('jobCard.permissionNeededTitle'), message);
    return null;
  }
  const picture = await pictures.gallery.pick({ quality: 1 });
  return isRestarting() ? null : picture;
}

async function uploadLogo({ uri, type = '' }: NonNullable<Picked>): Promise<void> {
  noteExclusiveWork({ isUploadingLogo: true });
  try {
    const box = { maxWidth: LONGEST_SIDE, maxHeight: LONGEST_SIDE };
    const small = MAY_BE_TRANSPARENT.test(type)
      ? { uri: await pictures.toPng(uri, box), type: 'image/png' }
      : { uri: await pictures.toJpeg(uri, { ...box, quality: QUALITY }), type: 'image/jpeg' };
    const logo_url = await saveLogo((await fetchSignedInUser()).id, small);
    settingsStore().noteSaved({ logo_url });
  } finally {
    noteExclusiveWork({ isUploadingLogo: false });
  }
}
