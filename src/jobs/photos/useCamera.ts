import { useEffect, useRef, useState } from 'react';
import { confirmDialog } from '@/core/dialogs';
import { logger } from '@/core/logging/logger';
import { t } from '@/i18n/messages';
import { onAppStateChange } from '@/platform/appState';
import type { CameraHandle, Picture } from '@/platform/camera/types';
import { files } from '@/platform/files';
import { choosePictureSize, looksBlank } from './cameraRules';

const QUALITY = 0.6;
/** Pictures taken sooner after the camera's start come out dark. */
const SETTLE_MS = 400;

/** Controls the camera's view. `onCapture` gets the picture's address, and closes the camera. */
export function useCamera(onCapture: (uri: string) => void) {
  const view = useRef<CameraHandle>(null);
  const [facing, setFacing] = useState<'back' | 'front'>('back');
  const [pictureSize, setPictureSize] = useState<string>();
  const [isReady, setReady] = useState(false);
  const [isBusy, setBusy] = useState(false);
  /** A new key replaces the camera's view with a fresh one. */
  const [viewKey, setViewKey] = useState(0);
  const settling = useRef<ReturnType<typeof setTimeout>>(undefined);
  const [openedAt] = useState(Date.now);
  const isOpen = useRef(true);

  function pause(): void {
    clearTimeout(settling.current);
    setReady(false);
  }

  function restart(): void {
    pause();
    setViewKey((last) => last + 1);
  }

  useEffect(() => {
    isOpen.current = true;
    const stop = onAppStateChange((state) => (state === 'active' ? restart() : pause()));
    return () => {
      isOpen.current = false;
      stop();
      clearTimeout(settling.current);
    };
  }, []);

  async function settle(): Promise<void> {
    const started = view.current;
    if (!pictureSize) {
      const sizes = await started?.pictureSizes().catch(() => []);
      if (view.current !== started) return;
      setPictureSize(choosePictureSize(sizes ?? []));
    }
    clearTimeout(settling.current);
    settling.current = setTimeout(() => setReady(true), SETTLE_MS);
    logger.logEvent('in_app_camera_ready', { ms: Date.now() - openedAt });
  }

  function flip(): void {
    setPictureSize(undefined);
    setFacing(facing === 'back' ? 'front' : 'back');
    restart();
  }

  async function takePicture(): Promise<void> {
    if (!view.current) return;
    setBusy(true);
    const start = Date.now();
    logger.logEvent('in_app_camera_shutter', { facing });
    try {
      const picture = await view.current.take(QUALITY);
      if (!picture?.uri) {
        logger.logEvent('in_app_camera_no_uri', { ms: Date.now() - start });
        setBusy(false);
        return;
      }
      logger.logEvent('in_app_camera_captured', { ms: Date.now() - start });
      const isBlank = await isBlankPicture(picture);
      // If the user has closed the camera meanwhile, they want no photo.
      if (!isOpen.current) return;
      if (!isBlank || (await askToKeep())) {
        onCapture(picture.uri);
        return;
      }
      setBusy(false);
      restart();
    } catch (error) {
      const { stack, message } = error as Error;
      logger.logError('in_app_camera_error', stack, message);
      setBusy(false);
    }
  }

  const props = { ref: view, facing, pictureSize, onReady: () => void settle() };
  return { viewKey, props, isReady, isBusy, takePicture, flip };
}

async function isBlankPicture(picture: Picture): Promise<boolean> {
  let bytes: number;
  try {
    bytes = (await files.sizeAt(picture.uri)) ?? 0;
  } catch {
    return false;
  }
  if (!looksBlank(picture, bytes)) return false;
  const { width: w, height: h } = picture;
  logger.logEvent('in_app_camera_blank_frame', { bytes, w, h, bpp: w * h ? bytes / (w * h) : null });
  return true;
}

const askToKeep = (): Promise<boolean> =>
  confirmDialog({
    title: t('alerts.blankPhotoTitle'),
    message: t('alerts.blankPhotoBody'),
    confirmText: t('alerts.useAnywayPhoto'),
    cancelText: t('alerts.retakePhoto'),
  });
