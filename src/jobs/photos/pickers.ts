import { alertDialog, chooseDialog, confirmDialog } from '@/core/dialogs';
import { logger } from '@/core/logging/logger';
import { pause } from '@/core/net';
import { t } from '@/i18n/messages';
import { isBrowser } from '@/platform/device';
import { whenIdle } from '@/platform/idle';
import { links } from '@/platform/links';
import { pictures } from '@/platform/pictures';

// Pickers for the phone's camera and gallery. Each returns the picture's address, or null if there is none.

type Source = 'camera' | 'gallery';

const QUALITY = 0.6;
const SETTLE_MS = 150;
const LONGEST_SETTLE_MS = 600;
const AFTER_CHOICE_MS = 300;

/** Tells the user that a permission is missing. If only the phone's settings help, offers to open them. */
export async function permissionDeniedDialog(
  canAskAgain: boolean,
  title: string,
  message: string,
): Promise<void> {
  if (canAskAgain) {
    await alertDialog({ title, message });
    return;
  }
  const wantsSettings = await confirmDialog({
    title,
    message,
    confirmText: t('settings.openSettings'),
    cancelText: t('settings.notNow'),
  });
  if (wantsSettings) await links.openSettings();
}

export async function takeJobPhoto(): Promise<string | null> {
  const log = directLog('camera');
  try {
    const { granted } = await pictures.camera.readPermission();
    if (!granted && !(await askFor('camera', log))) return null;
    return await pickDirectly('camera', log);
  } catch (error) {
    logFailure('takeJobPhoto_crash', error);
    await alertDialog({ title: t('jobCard.cameraErrorTitle'), message: t('jobCard.cameraErrorBody') });
    return null;
  }
}

export async function chooseJobPhoto(): Promise<string | null> {
  try {
    return await pickDirectly('gallery', directLog('gallery'));
  } catch (error) {
    logFailure('chooseJobPhoto_crash', error);
    await alertDialog({ title: t('jobCard.galleryErrorTitle'), message: t('jobCard.galleryErrorBody') });
    return null;
  }
}

function directLog(mode: Source): StepLog {
  const log = stopwatch();
  return (step) => log('take_photo_direct', { mode, ...step });
}

async function pickDirectly(source: Source, log: StepLog): Promise<string | null> {
  log({ step: 'calling_launch' });
  const picture = await pictures[source].pick({ quality: QUALITY });
  log({ step: 'got_result', canceled: picture === null });
  return picture?.uri ?? null;
}

export async function pickJobPhoto(): Promise<string | null> {
  const log = stopwatch();
  log('pick_photo_start', { step: 'alert_showing' });
  const chosen = await chooseDialog({
    title: t('jobCard.addPhotoTitle'),
    message: t('jobCard.addPhotoBody'),
    items: [{ label: t('jobCard.camera') }, { label: t('jobCard.gallery') }],
  });
  const source = chosen === null ? null : (['camera', 'gallery'] as const)[chosen];
  log('pick_photo_choice', { choice: source ?? 'cancel' });
  if (!source) return null;
  await pause(AFTER_CHOICE_MS);
  log('pick_photo_settled');
  return launch(source);
}

export const launchGallery = (): Promise<string | null> => launch('gallery');

/** Opens the camera or the gallery once a closing dialog or sheet is gone: before that, phones open no picker. */
async function launch(source: Source): Promise<string | null> {
  const log = stopwatch();
  const logStep: StepLog = (step) => log(`${source}_launch_start`, step);
  try {
    logStep({ step: 'entered' });
    const { granted } = await pictures[source].readPermission();
    logStep({ step: 'perm_precheck', granted });
    if (!granted) {
      await settle(`${source}_perm`);
      if (!(await askFor(source, logStep))) return null;
    }
    await settle(`${source}_launch`);
    logStep({ step: 'launching_picker' });
    const picture = await pictures[source].pick({ quality: QUALITY });
    log(`${source}_launch_done`, { canceled: picture === null, hasUri: picture !== null });
    return picture?.uri ?? null;
  } catch (error) {
    logFailure(source === 'camera' ? 'launchCamera error' : 'launchGallery error', error);
    return null;
  }
}

async function askFor(source: Source, log: StepLog): Promise<boolean> {
  const { granted, canAskAgain } = await pictures[source].askPermission();
  log({ step: 'perm_requested', granted });
  if (!granted) {
    const message = t(source === 'camera' ? 'jobCard.cameraPermissionBody' : 'jobCard.galleryPermissionBody');
    await permissionDeniedDialog(canAskAgain, t('jobCard.permissionNeededTitle'), message);
  }
  return granted;
}

async function settle(label: string): Promise<void> {
  // Safari opens a picker only right after the tap.
  if (isBrowser) return;
  const log = stopwatch();
  const via = await Promise.race([
    whenIdle().then(async () => {
      await pause(SETTLE_MS);
      return 'interaction';
    }),
    pause(LONGEST_SETTLE_MS).then(() => 'fallback'),
  ]);
  log('camera_wait_resolved', { label, via });
}

type StepLog = (step: Record<string, unknown>) => void;

/** Returns a function that logs events with the time since this call. */
function stopwatch() {
  const start = Date.now();
  return (name: string, data?: Record<string, unknown>) =>
    logger.logEvent(name, { ...data, ms: Date.now() - start });
}

function logFailure(what: string, error: unknown): void {
  const { stack, message } = error as Error;
  logger.logError(what, stack, message);
}
