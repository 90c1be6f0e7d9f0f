/*
 * Lets one update check run at a time and keeps returns to the app from checking more often than
 * every 15 minutes. The gate and the check are tied together by two module variables, the running
 * promise and the last start time, which last as long as the module stays loaded.
 */
import { logger } from '@/core/logging/logger';
import { updates } from '@/platform/updates';
import type { UpdateService } from '@/platform/updates/types';

const OTA_RECHECK_MIN_MS = 15 * 60_000;

let running: Promise<void> | null = null;
/** When the last check began, in milliseconds. 0 before the first check. */
let startedAt = 0;

/** Looks for newer code of the app and downloads it. Returns null if no check begins; a check never fails. */
export function maybeCheckForUpdates(
  trigger: 'launch' | 'foreground',
  now = Date.now(),
): Promise<void> | null {
  if (!updates.service || running) return null;
  // A launch skips this wait but still moves startedAt, so it puts off the next foreground check.
  if (trigger === 'foreground' && startedAt && now - startedAt < OTA_RECHECK_MIN_MS) return null;
  startedAt = now;
  // Emptied however the check ends. A promise left here would turn down all later triggers.
  running = check(updates.service, trigger).finally(() => (running = null));
  return running;
}

async function check(service: UpdateService, trigger: string): Promise<void> {
  const { updateId, channel, isEmbedded, isEmergency, emergencyReason } = updates.installed;
  const base = {
    trigger,
    running_id: updateId,
    channel,
    embedded: isEmbedded,
    emergency: isEmergency,
    emergency_reason: emergencyReason,
  };
  try {
    const found = await service.check();
    logger.logEvent('ota_check', {
      ...base,
      available: found.isAvailable,
      available_id: found.updateId,
      reason: found.reason,
    });
    if (!found.isAvailable) return;
    const fetched = await service.download();
    logger.logEvent('ota_fetched', {
      ...base,
      is_new: fetched.isNew,
      downloaded_id: fetched.updateId,
    });
  } catch (failure) {
    const { stack, message = String(failure) } = Object(failure) as Partial<Error>;
    logger.logError('ota_check_failed', stack, message);
  }
}
