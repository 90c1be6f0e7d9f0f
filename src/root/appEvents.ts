import { useEffect, useSyncExternalStore } from 'react';
import { renewSession } from '@/app/sessionData';
import { getDefaultMapApp } from '@/app/ui/mapLauncher';
import { forgetFailedRefresh } from '@/core/backend/client';
import { getClientRevision, subscribeToClientChanges } from '@/core/backend/state';
import {
  getCachedBusinessId,
  getCachedCountry,
  getCachedTzid,
  getCachedUserId,
  isOwnerOrOffice,
  isOffice,
  onHasOperatorsChanged,
} from '@/core/identity';
import { breadcrumb } from '@/core/logging/breadcrumbs';
import { logger } from '@/core/logging/logger';
import { flushRemoteEvents } from '@/core/logging/remoteEvents';
import { StatusTracker } from '@/core/logging/status';
import { isNetReachable } from '@/core/net';
import { canSeeFinances, loadMemberPermissions } from '@/core/permissions';
import { resumeEvents } from '@/core/session';
import { syncExpenseReviewActions } from '@/expenses/reviewQueue';
import { maybeCheckForUpdates } from '@/help/updates/checkForUpdates';
import { intlPartsRepairState } from '@/i18n/intlParts';
import { t } from '@/i18n/messages';
import { rescueLostPhoto } from '@/jobs/photos/gallery';
import { registerForPushNotifications, registerOnceAllowed } from '@/messaging/push/registration';
import { getAppState, onAppStateChange } from '@/platform/appState';
import { network } from '@/platform/network';
import type { NetworkState } from '@/platform/network/types';
import { onUnhandledFailure } from '@/platform/unhandled';
import { syncTaxRemindersOnStart } from '@/tax/reminders';
import { autoTimerBackground, autoTimerForeground } from '@/timer/autoTimer';
import {
  catchUpMileageLog,
  mileageForeground,
  startMileageRecorder,
} from '@/utils/mileage/mileageForeground';
import { followAuthEvents, sendWaitingChanges } from './authEvents';
import { keepRetryingReplay } from './replayRetry';
import { isSignedInAndSetUp, type Root, type RootState } from './root';
import { toastError } from '@/core/dialogs';

// What the app does when its state or the network changes, or after a sign-in. None of it may throw.

function followAppState(state: ReturnType<typeof getAppState>): void {
  if (state === 'active') {
    void refreshOfficeRights();
    breadcrumb('lifecycle', 'app_foreground');
    void autoTimerForeground();
    void mileageForeground();
    void maybeCheckForUpdates('foreground');
    void registerOnceAllowed();
  } else if (state === 'background') {
    breadcrumb('lifecycle', 'app_background');
    logger.flushOpenViews();
    void autoTimerBackground();
    void flushRemoteEvents();
  } else if (state === 'inactive') {
    void flushRemoteEvents();
  }
}

/**
 * The owner may have changed the rights meanwhile. Until they are read, the former ones stay: the office may return from a
 * picker, whose file would be lost with its sheet.
 */
async function refreshOfficeRights(): Promise<void> {
  const [userId, businessId] = [getCachedUserId(), getCachedBusinessId()];
  if (!isOffice() || !userId || !businessId) return;
  const isMember = await loadMemberPermissions(userId, businessId, 'office');
  if (isMember === null) await renewSession();
}

/**
 * Whoever opened the app on a dead signal sees no finances until the rights are read, and a phone doesn't report that the
 * signal is better again.
 */
function retryOfficeRights(): void {
  if (!canSeeFinances()) void refreshOfficeRights();
}

/** Called for each report of the network, not only when it comes back. */
function followNetwork(state: NetworkState): void {
  const isReachable = isNetReachable(state);
  // At the app's start, a phone reports its network even if it was never lost. So only a report after "offline" counts
  // as a "return".
  const wake = StatusTracker.getStatus('network') === 'offline' ? 'return' : 'routine';
  StatusTracker.setStatus('network', isReachable ? 'online' : 'offline', {
    cause: { category: 'network' },
    extra: { type: state.type },
  });
  if (!isReachable) return;
  if (wake === 'return') {
    forgetFailedRefresh();
    retryOfficeRights();
  }
  void sendWaitingChanges();
  syncExpenseReviewActions().catch(() => {});
  if (getAppState() !== 'background') resumeEvents._emit(wake);
}

/** Notifications and tax reminders, once the member works in the app. */
function startReminders(userId: string): void {
  void registerForPushNotifications(userId);
  syncTaxRemindersOnStart({
    businessId: getCachedBusinessId(),
    userId,
    country: getCachedCountry(),
    tzid: getCachedTzid(),
    allowed: isOwnerOrOffice(),
  }).catch(() => {});
}

function logUnhandled(reason: unknown): void {
  const { message, stack } = (reason ?? {}) as Partial<Error>;
  const error = String(message || (reason as string) || 'Unknown');
  logger.logError('unhandled_promise_rejection', stack, error);
  breadcrumb('lifecycle', 'unhandled_rejection', { error });
}

const UPDATE_CHECK_MS = 3000;
const RIGHTS_RETRY_MS = 60_000;
/** The mileage log sends as many requests as a screen, so it starts after the first screens have loaded. */
const MILEAGE_LOG_MS = 8000;

function noteLaunch(): void {
  void logger.init();
  logger.logEvent('app_launch', { platform: 'react-native' });
  const repair = intlPartsRepairState();
  if (repair) logger.logEvent('app_intl_parts_repaired', { ...repair.broken, ctor: repair.ctor });
  breadcrumb('lifecycle', 'app_launch');
}

/** Starts what reacts to the phone, the network or the sign-in. Only for `App`. */
export function useAppEvents(root: Root, state: RootState, isClientReady: boolean): void {
  const { authGate, session, role, hasExpired } = state;
  const userId = session?.user.id;
  const clientRevision = useSyncExternalStore(subscribeToClientChanges, getClientRevision);

  useEffect(() => {
    noteLaunch();
    const stopLogging = onUnhandledFailure(logUnhandled);
    const stopFollowing = onAppStateChange(followAppState);
    const updateCheck = setTimeout(() => void maybeCheckForUpdates('launch'), UPDATE_CHECK_MS);
    const retrying = setInterval(retryOfficeRights, RIGHTS_RETRY_MS);
    return () => {
      clearInterval(retrying);
      stopLogging();
      stopFollowing();
      clearTimeout(updateCheck);
    };
  }, []);

  useEffect(() => {
    onHasOperatorsChanged((hasOperators) => root.set({ hasOperators }));
    return () => onHasOperatorsChanged(null);
  }, [root]);

  useEffect(() => {
    logger.logStatusUpdated({ status: { key: 'auth_gate', to: authGate }, cause: { category: 'system' } });
  }, [authGate]);

  useEffect(() => {
    if (isClientReady) return followAuthEvents(root);
  }, [root, isClientReady, clientRevision]);

  useEffect(() => {
    if (isClientReady) return network.subscribe(followNetwork);
  }, [isClientReady]);

  useEffect(() => {
    if (authGate === 'allowed') return keepRetryingReplay();
  }, [authGate]);

  // An owner who is still setting up the business isn't asked for notifications yet.
  const isWorking = isSignedInAndSetUp(state);
  useEffect(() => {
    if (!isWorking || !userId) return;
    startReminders(userId);
    void rescueLostPhoto();
    void getDefaultMapApp();
  }, [isWorking, userId]);

  useEffect(() => {
    if (!isClientReady || authGate !== 'allowed' || !userId || getAppState() !== 'active') return;
    void startMileageRecorder();
    const catchUp = setTimeout(() => void catchUpMileageLog(), MILEAGE_LOG_MS);
    return () => clearTimeout(catchUp);
  }, [isClientReady, authGate, userId, role]);

  // Waits for the sign-in screen: a toast on the former screens would disappear with them.
  useEffect(() => {
    if (authGate === 'signedOut' && hasExpired) {
      toastError(`${t('common.sessionExpired')} ${t('common.signInAgain')}`);
    }
  }, [authGate, hasExpired]);
}
