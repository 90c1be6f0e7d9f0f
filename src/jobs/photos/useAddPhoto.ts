import { useState } from 'react';
import { useBanner } from '@/app/ui/useBanner';
import { t } from '@/i18n/messages';
import { uploadPhotoDetailed } from './service';
import { INVOICE_PHOTO_LIMIT, type PhotoTarget } from './types';

interface Options {
  target: PhotoTarget;
  /** Whether the photo shows on the invoice at once. */
  isShared: boolean;
  onAdded?: () => void;
  onTried: () => void;
}

const OK_MS = 4000;
const TROUBLE_MS = 6000;

/** Adds one photo at a time, and shows the result in a banner. */
export function useAddPhoto({ target, isShared, onAdded, onTried }: Options) {
  const [isUploading, setUploading] = useState(false);
  const [banner, showBanner] = useBanner<{ text: string; tone: 'ok' | 'warn' | 'error' }>();

  async function store(uri: string): Promise<void> {
    setUploading(true);
    const { outcome } = await uploadPhotoDetailed(target, uri, isShared);
    setUploading(false);
    if (outcome === 'uploaded') {
      const text = t(isShared ? 'invoicePhotos.added' : 'photosSheet.jobAdded');
      showBanner({ text, tone: 'ok' }, OK_MS);
      onAdded?.();
    } else {
      showBanner(TROUBLE[outcome](), TROUBLE_MS);
    }
    onTried();
  }

  /** `pick` returns the picture's address, or null if there is none. */
  async function add(pick: () => Promise<string | null>): Promise<void> {
    const uri = await pick();
    if (uri) await store(uri);
  }

  return { isUploading, banner, store, add };
}

const TROUBLE = {
  photo_limit: () =>
    ({ text: t('invoicePhotos.limitReachedKept', { limit: INVOICE_PHOTO_LIMIT }), tone: 'warn' }) as const,
  queued: () => ({ text: t('invoicePhotos.queuedOffline'), tone: 'warn' }) as const,
  failed: () => ({ text: t('invoicePhotos.uploadFailed'), tone: 'error' }) as const,
};
