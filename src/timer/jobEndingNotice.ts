import { logger } from '@/core/logging/logger';
import { storage } from '@/platform/storage';

const offKey = (userId: string) => `UP_NEXT_DISABLED_${userId}`;

/** Whether the member wants to be told of their next stop. They do until they say otherwise. */
export async function isUpNextEnabled(userId?: string | null): Promise<boolean> {
  return !!userId && (await storage.get(offKey(userId)).catch(() => null)) !== '1';
}

export async function setUpNextEnabled(userId: string, enabled: boolean): Promise<void> {
  await (enabled ? storage.remove(offKey(userId)) : storage.set(offKey(userId), '1'));
  logger.logEvent(enabled ? 'up_next_enabled' : 'up_next_disabled');
}

/** Whether a notice may be shown, and name an address. The user isn't asked. */
export async function permissionAndAddressOk(notifications: {
  readPermission: () => Promise<{ granted: boolean }>;
}): Promise<true | null> {
  return (await notifications.readPermission()).granted || null;
}

// Arrivals plan no notices yet. None of these throws.

export async function onJobArrival(
  _jobId: string,
  _arrivedAt: string,
  _workerId: string,
  _businessId?: string | null,
): Promise<void> {}

/** Takes back the notices that the arrival at a job has planned. */
export async function onJobDeparture(_jobId: string): Promise<void> {}

/** The worker may still be on site: only the notice of the next stop is taken back. */
export async function onJobExitUnproven(_jobId: string): Promise<void> {}

/** Takes back all of them. */
export async function clearJobEndingNotice(): Promise<void> {}
