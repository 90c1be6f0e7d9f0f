import {
  beginOfficePermissionsRefresh,
  getCachedBusinessId,
  getCachedCountry,
  getCachedTzid,
  getCachedUserId,
  isAdmin,
  isOffice,
} from '@/core/identity';
import { breadcrumb } from '@/core/logging/breadcrumbs';
import { logger } from '@/core/logging/logger';
import { flushRemoteEvents } from '@/core/logging/remoteEvents';
import { StatusTracker } from '@/core/logging/status';
import { isNetReachable } from '@/core/net';
import { loadMemberPermissions } from '@/core/permissions';
import { resumeEvents } from '@/core/session';
import { syncExpenseReviewActions } from '@/expenses/reviewQueue';
import { maybeCheckForUpdates } from '@/help/otaUpdates';
import { registerForPushNotifications } from '@/messaging/push';
import { getAppState } from '@/platform/appState';
import type { NetworkState } from '@/platform/network/types';
import { syncTaxRemindersOnStart } from '@/tax/reminders';
import { autoTimerForeground } from '@/timer/autoTimer';
import { mileageForeground } from '@/utils/mileage/recorder';
import { sendWaitingChanges } from './authEvents';

// What the whole app does when the phone's situation changes. None of it may fail.

export function followAppState(state: ReturnType<typeof getAppState>): void {
  if (state === 'active') {
    refreshOfficeRights();
    breadcrumb('lifecycle', 'app_foreground');
    void autoTimerForeground();
    void mileageForeground();
    void maybeCheckForUpdates('foreground');
  } else if (state === 'background') {
    breadcrumb('lifecycle', 'app_background');
    logger.flushOpenViews();
    void flushRemoteEvents();
  } else if (state === 'inactive') {
    void flushRemoteEvents();
  }
}

/** They may have been taken away meanwhile. */
function refreshOfficeRights(): void {
  const [userId, businessId] = [getCachedUserId(), getCachedBusinessId()];
  if (!isOffice() || !userId || !businessId) return;
  beginOfficePermissionsRefresh();
  void loadMemberPermissions(userId, businessId, 'office');
}

/** For each report of the network, not only when it comes back. */
export function followNetwork(state: NetworkState): void {
  const isReachable = isNetReachable(state);
  StatusTracker.setStatus('network', isReachable ? 'online' : 'offline', {
    cause: { category: 'network' },
    extra: { type: state.type },
  });
  if (!isReachable) return;
  void sendWaitingChanges();
  syncExpenseReviewActions().catch(() => {});
  if (getAppState() !== 'background') resumeEvents._emit();
}

/** Notifications and tax reminders, once the member works in the app. */
export function startReminders(userId: string): void {
  registerForPushNotifications(userId).catch(() => {});
  syncTaxRemindersOnStart({
    businessId: getCachedBusinessId(),
    userId,
    country: getCachedCountry(),
    tzid: getCachedTzid(),
    allowed: isAdmin(),
  }).catch(() => {});
}

/** Logs what failed with nobody waiting for it. */
export function logUnhandledFailures(): void {
  const previous = globalThis.onunhandledrejection;
  globalThis.onunhandledrejection = function (event: PromiseRejectionEvent) {
    const { reason } = event;
    const error = String(reason?.message || reason || 'Unknown');
    logger.logError('unhandled_promise_rejection', reason?.stack, error);
    breadcrumb('lifecycle', 'unhandled_rejection', { error });
    previous?.call(globalThis as never, event);
  };
}
