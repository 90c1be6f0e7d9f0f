import { z } from 'zod';
import { storage } from '@/platform/storage';

// Remembers which update a restart was to bring up: one that didn't come up isn't offered again.

export const OTA_RESTART_ATTEMPT_KEY = 'OTA_RESTART_ATTEMPT_V1';
/** On other channels, an update starts when the user opens the app again. */
const OTA_RESTART_CHANNELS = ['preview', 'testing'];

const RestartAttempt = z.object({
  downloadedId: z.string().min(1),
  /** What ran when the restart was asked for. */
  runningId: z.string().nullable().catch(null),
  at: z.string().catch(''),
});
type RestartAttempt = z.infer<typeof RestartAttempt>;

export const isRestartChannel = (channel: string | null): boolean =>
  !!channel && OTA_RESTART_CHANNELS.includes(channel);

export async function readRestartAttempt(): Promise<RestartAttempt | null> {
  try {
    return RestartAttempt.parse(JSON.parse((await storage.get(OTA_RESTART_ATTEMPT_KEY)) ?? 'null'));
  } catch {
    return null;
  }
}

/** Throws if it can't be stored: without it, a restart could be offered for ever. */
export function recordRestartAttempt(downloadedId: string, runningId: string | null): Promise<void> {
  const attempt: RestartAttempt = { downloadedId, runningId, at: new Date().toISOString() };
  return storage.set(OTA_RESTART_ATTEMPT_KEY, JSON.stringify(attempt));
}

/** If it fails, the next answer of `restartOffer` sorts it out. */
export const clearRestartAttempt = (): Promise<void> =>
  storage.remove(OTA_RESTART_ATTEMPT_KEY).catch(() => {});

/** Whether to offer a restart into the downloaded update. */
export async function restartOffer(
  downloadedId: string,
  runningId: string | null,
): Promise<'offer' | 'blocked'> {
  const attempt = await readRestartAttempt();
  if (!attempt) return 'offer';
  const hasComeUp = attempt.downloadedId === runningId;
  if (!hasComeUp && attempt.downloadedId === downloadedId) return 'blocked';
  await clearRestartAttempt();
  return 'offer';
}
