import { t, tPlural } from '@/i18n/messages';
import { INVOICE_PHOTO_LIMIT, type JobPhoto, type PhotoTarget } from './types';

interface Shown {
  target: PhotoTarget;
  context: 'invoice' | 'job';
  photos: JobPhoto[];
  /** How many photos are marked to show on the invoice, not only photos of `target`. */
  shared: number;
}

/** What the client sees of the photos, in a line. */
export function sharedPhotosText({ target, context, photos, shared }: Shown): string {
  if (shared) {
    const cappedNote =
      shared > INVOICE_PHOTO_LIMIT
        ? t('invoiceWizard.photosCappedNote', { total: shared, limit: INVOICE_PHOTO_LIMIT })
        : '';
    const key = context === 'job' ? 'photosSheet.jobWillShow' : 'invoiceWizard.photosWillShow';
    return tPlural(key, Math.min(shared, INVOICE_PHOTO_LIMIT), { cappedNote });
  }
  if (photos.length) {
    const key = target.jobId ? 'invoiceWizard.photosNoneShared' : 'photosSheet.invoiceNoneShared';
    return tPlural(key, photos.length);
  }
  return t(context === 'job' ? 'photosSheet.jobNoneYet' : 'invoicePhotos.noneYet');
}
