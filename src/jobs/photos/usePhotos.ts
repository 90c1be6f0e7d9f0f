/*
 * Loads a target's photos, its queued uploads and the count of invoice photos from elsewhere
 * together, and keeps them as a component's state. A load is known by a key made of the round and
 * the invoice id. Raising the round loads again, and the state counts as loading until the result
 * for the current key is in. Deletions and sharing changes are written into the loaded photos
 * without another fetch.
 */
import { useEffect, useState } from 'react';
import { getQueuedPhotosFor, retryPendingPhotos } from './retryQueue';
import { fetchInvoiceSharedPhotoCount, fetchPhotosDetailed } from './service';
import type { JobPhoto, PhotoTarget, QueuedPhoto } from './types';

interface Photos {
  photos: JobPhoto[];
  failed: boolean;
  queued: QueuedPhoto[];
  /** How many photos besides `photos` are marked to show on the invoice. */
  sharedElsewhere: number;
}

async function loadPhotos(target: PhotoTarget, capInvoiceId: string | null): Promise<Photos> {
  const [{ photos, failed }, queued, onInvoice] = await Promise.all([
    fetchPhotosDetailed(target),
    getQueuedPhotosFor(target),
    capInvoiceId ? fetchInvoiceSharedPhotoCount(capInvoiceId) : null,
  ]);
  const sharedHere = photos.filter((photo) => photo.shared_with_client).length;
  // The photos shared here are taken off the invoice's count: 5 on the invoice with 2 shared here
  // leaves 3. After a failed fetch `photos` can't tell how many to take off, so the result is 0.
  const sharedElsewhere = failed ? 0 : Math.max(0, (onInvoice ?? 0) - sharedHere);
  return { photos, failed, queued, sharedElsewhere };
}

const NONE: Photos = { photos: [], failed: false, queued: [], sharedElsewhere: 0 };

/** `target` must stay the same. For another one, mount the component again. */
export function usePhotos(target: PhotoTarget, capInvoiceId: string | null) {
  const [round, setRound] = useState(0);
  // A load key contains a space, so it never equals '' and the first render counts as loading.
  const [loaded, setLoaded] = useState({ ...NONE, from: '' });
  const [isRetrying, setRetrying] = useState(false);
  const load = `${round} ${capInvoiceId}`;

  useEffect(() => {
    // Cleared when the key changes or the component goes, so a slow older answer can't replace a
    // newer one.
    let isNewest = true;
    void loadPhotos(target, capInvoiceId).then((photos) => isNewest && setLoaded({ ...photos, from: load }));
    return () => void (isNewest = false);
    // eslint-disable-next-line react/exhaustive-deps -- the target stays the same, though its object may not
  }, [load]);

  const reload = () => setRound((last) => last + 1);
  /** Sends the waiting photos, also the stalled ones. */
  const retry = async () => {
    setRetrying(true);
    await retryPendingPhotos(true);
    setRetrying(false);
    reload();
  };
  const edit = (change: (photos: JobPhoto[]) => JobPhoto[]) =>
    setLoaded((current) => ({ ...current, photos: change(current.photos) }));

  return {
    ...loaded,
    isLoading: loaded.from !== load || isRetrying,
    reload,
    retry,
    noteDeleted: ({ id }: JobPhoto) => edit((photos) => photos.filter((photo) => photo.id !== id)),
    noteShared: ({ id }: JobPhoto, shared: boolean) =>
      edit((photos) =>
        photos.map((photo) => (photo.id === id ? { ...photo, shared_with_client: shared } : photo)),
      ),
  };
}
