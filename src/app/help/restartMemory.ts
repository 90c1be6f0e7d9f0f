import { z } from 'zod';
import { storage } from '@/platform/storage';

// Remembers for which update the app was restarted. An update that didn't start isn't offered again.

export const OTA_RESTART_ATTEMPT_KEY = 'OTA_RESTART_ATTEMPT_V1';
/**
 * Only on these channels does the app offer to restart for a downloaded update. On other channels, the update waits
 * for the app's next start.
 */
const OTA_RESTART_CHANNELS = ['preview', 'testing'];

const RestartAttempt = z.object({
  downloadedId: z.string().min(1),
  /** The update that ran before the restart. */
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

/** Throws if the attempt can't be stored: the restart could then be offered for ever. */
export function recordRestartAttempt(downloadedId: string, runningId: string | null): Promise<void> {
  const attempt: RestartAttempt = { downloadedId, runningId, at: new Date().toISOString() };
  return storage.set(OTA_RESTART_ATTEMPT_KEY, JSON.stringify(attempt));
}

/** Never fails. If the attempt stays stored, it can only block its own update, not the next one. */
export const clearRestartAttempt = (): Promise<void> =>
  storage.remove(OTA_RESTART_ATTEMPT_KEY).catch(() => {});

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
