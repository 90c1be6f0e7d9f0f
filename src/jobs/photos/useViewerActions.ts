/*
 * Runs the viewer's actions on the current photo: sharing it on the invoice, saving it to the
 * gallery and deleting it. Each keeps its own busy state around the service call. The caller hears
 * of a successful share or deletion through its callback, while a failed share or save is told in
 * the banner.
 */
import { useState } from 'react';
import { useBanner } from '@/app/ui/useBanner';
import { t, type TextKey } from '@/i18n/messages';
import { savePhotoToGallery } from './gallery';
import { confirmPhotoDeletion, deleteJobPhoto, togglePhotoSharingDetailed } from './service';
import type { JobPhoto } from './types';

const BANNER_MS = 3500;
const SAVED_MS = 2500;

interface Options {
  photo?: JobPhoto;
  onToggleShare?: (photo: JobPhoto, shared: boolean) => void;
  onDeleted: (photo: JobPhoto) => void;
}

export function useViewerActions({ photo, onToggleShare, onDeleted }: Options) {
  // Shared states by photo id. They win over `photo.shared_with_client`, so the button is right
  // even while the caller still passes the old photo.
  const [changes, setChanges] = useState<Record<string, boolean>>({});
  const [isSharing, setSharing] = useState(false);
  const [isDeleting, setDeleting] = useState(false);
  const [saving, setSaving] = useState<'idle' | 'saving' | 'saved'>('idle');
  const [banner, showBanner] = useBanner<string>();
  const tell = (key: TextKey) => showBanner(t(key), BANNER_MS);
  const isShown = photo ? (changes[photo.id] ?? photo.shared_with_client) : false;

  /** Shows the photo on the invoice, or hides it. The button changes at once, and back if this fails. */
  async function toggleShare(): Promise<void> {
    if (!photo) return;
    const note = (shared: boolean) => setChanges((others) => ({ ...others, [photo.id]: shared }));
    setSharing(true);
    note(!isShown);
    // `isShown` belongs to the render this call came from, so `note` doesn't change it here. If it
    // was false, true is sent, and a failure notes false again.
    const outcome = await togglePhotoSharingDetailed(photo.id, !isShown);
    setSharing(false);
    if (outcome === 'ok') {
      onToggleShare?.(photo, !isShown);
      return;
    }
    note(isShown);
    tell(outcome === 'photo_limit' ? 'common.dbErrPhotoLimit' : 'alerts.photoSaveFailed');
  }

  async function saveToGallery(): Promise<void> {
    if (!photo?.signedUrl) return;
    setSaving('saving');
    const outcome = await savePhotoToGallery(photo.signedUrl);
    if (outcome === 'saved') {
      setSaving('saved');
      setTimeout(() => setSaving('idle'), SAVED_MS);
      return;
    }
    setSaving('idle');
    tell(outcome === 'denied' ? 'alerts.photoPermissionNeeded' : 'alerts.photoSaveFailed');
  }

  async function remove(): Promise<void> {
    // The question comes before the busy state, so a declined deletion changes no state.
    if (!photo || !(await confirmPhotoDeletion())) return;
    setDeleting(true);
    const isDeleted = await deleteJobPhoto(photo);
    setDeleting(false);
    if (isDeleted) onDeleted(photo);
  }

  return { isShown, isSharing, toggleShare, saving, saveToGallery, isDeleting, remove, banner };
}
