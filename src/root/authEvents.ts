import type { AuthChangeEvent, Session } from '@supabase/supabase-js';
import { keepEmail } from '@/auth/keptEmails';
import { switchClientToRegion } from '@/core/backend/client';
import { keepUsDeviceOnUs } from '@/core/backend/countries';
import { resolveRegion } from '@/core/backend/resolver';
import { getClient, getClientRevision, getRegion, type RegionConfig } from '@/core/backend/state';
import {
  clearAllAuthCaches,
  consumeUserSignOut,
  getCachedRole,
  getCachedUserId,
  setCachedHasOperators,
} from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { pause, withTimeout } from '@/core/net';
import { clearDataCaches, clearAllDataCaches } from '@/core/offline/caches';
import { getQueueStats, requeueErroredActions } from '@/core/offline/queue';
import { syncOfflineActions } from '@/core/offline/replay';
import { t } from '@/i18n/messages';
import { getDeviceLocales } from '@/platform/locale';
import { cancelAllTaxReminders } from '@/tax/reminders';
import { autoTimerSignOut } from '@/timer/autoTimer';
import { adoptUser, MEMBER_MS } from './boot';
import { loadMembership } from './membership';
import { resolveStartRoute, unknownStateRoute } from './startRoute';
import { type Root, SIGNED_OUT } from './root';
import { discardForeignStoredSession, isRecoverableStoredSession } from './storedSession';
import { toastError } from '@/core/dialogs';

const REGION_MS = 5500;

const nextTurn = () => pause(0);

/**
 * Handles the sign-ins and sign-outs that the backend's client reports, one by one. Call it again for each new client.
 */
export function followAuthEvents(root: Root): () => void {
  const revision = getClientRevision();
  const isReplaced = () => getClientRevision() !== revision;
  let handled: Promise<void> = Promise.resolve();

  const { data } = getClient().auth.onAuthStateChange((event, session) => {
    // The client waits for this callback. So the callback can't wait for the handling, which needs the client.
    handled = handled
      .then(nextTurn)
      .then(() => handleAuthEvent(root, event, session, isReplaced))
      .catch((error: Error) => logger.logError('auth_gate_callback_failed', error.stack, error.message));
  });
  return () => data.subscription.unsubscribe();
}

export async function handleAuthEvent(
  root: Root,
  event: AuthChangeEvent,
  session: Session | null,
  isReplaced = () => false,
): Promise<void> {
  if (isReplaced()) return;
  const isInitial = event === 'INITIAL_SESSION';
  if (isInitial && !session?.user && (await isRecoverableStoredSession())) {
    logger.logEvent('auth_initial_session_deferred'); // the boot uses the stored session
    return;
  }
  const isNewSignIn = root.get().authGate === 'signedOut';
  root.set({ session });
  if (event === 'SIGNED_OUT' || !session?.user) {
    await tearDown(root);
    return;
  }
  if (event === 'PASSWORD_RECOVERY') root.set({ passwordChangePending: true });
  if (!CARRIES_SIGN_IN.has(event)) return;

  const { id: userId, email } = session.user;
  if (isInitial && email) {
    const config = await findOtherRegion(email);
    if (isReplaced()) return;
    if (config) {
      moveToRegion(root, email, config);
      return;
    }
  }
  const previousId = await adoptUser(userId);
  // Also true when the app starts with a stored session. `isNewSignIn` is false then, so the user's own cached data
  // stays.
  const isSignIn = event === 'SIGNED_IN' || isInitial;
  if (isSignIn) await dropOldData(userId, previousId, isNewSignIn);
  await admit(root, userId);
  if (isSignIn) void sendWaitingChanges();
}

const CARRIES_SIGN_IN = new Set<AuthChangeEvent>([
  'INITIAL_SESSION',
  'SIGNED_IN',
  'TOKEN_REFRESHED',
  'USER_UPDATED',
  'PASSWORD_RECOVERY',
]);

async function tearDown(root: Root): Promise<void> {
  const isByHand = consumeUserSignOut();
  const wasAllowed = root.get().authGate === 'allowed';
  void autoTimerSignOut();
  void cancelAllTaxReminders();
  await discardForeignStoredSession();
  clearAllAuthCaches();
  if (isByHand) await clearAllDataCaches().catch(() => {});
  setCachedHasOperators(false);
  root.set({ ...SIGNED_OUT, hasExpired: wasAllowed && !isByHand });
}

/** The region to which the app should switch for this account, if any. */
async function findOtherRegion(email: string): Promise<RegionConfig | null> {
  const config = await withTimeout(resolveRegion(email), REGION_MS).catch(() => null);
  const current = getRegion();
  if (!config || config.region === current) return null;
  return keepUsDeviceOnUs(getDeviceLocales()[0]?.regionCode, current) ? null : config;
}

/** Signs the user out, to sign in again where the account lives. */
function moveToRegion(root: Root, email: string, config: RegionConfig): void {
  void keepEmail('owner', email);
  clearAllAuthCaches();
  root.set(SIGNED_OUT);
  nextTurn()
    .then(() => getClient().auth.signOut({ scope: 'local' }))
    .catch(() => {})
    .then(() => switchClientToRegion(config))
    .catch(() => toastError(t('auth.regionalServerUnavailable')));
}

/**
 * Forgets the phone's copies of jobs and clients if they are another member's. After a new sign-in, forgets them anyway,
 * unless changes still wait to be sent.
 */
async function dropOldData(userId: string, previousId: string | null, isNewSignIn: boolean): Promise<void> {
  try {
    const isOthers = previousId !== null && previousId !== userId;
    if (isOthers || (isNewSignIn && (await getQueueStats()).total === 0)) await clearDataCaches();
  } catch {
    // The screens load their data anyway.
  }
}

async function admit(root: Root, userId: string): Promise<void> {
  const isStillTheirs = () => getCachedUserId() === userId;
  try {
    await withTimeout(loadMembership(root, userId), MEMBER_MS);
    await withTimeout(resolveStartRoute(root, userId), MEMBER_MS);
  } catch {
    if (isStillTheirs()) root.set({ startRoute: unknownStateRoute(userId, getCachedRole()) });
  }
  if (isStillTheirs()) root.set({ authGate: 'allowed' });
}

/** Sends the offline changes, also those that were set aside. */
export async function sendWaitingChanges(): Promise<void> {
  try {
    await requeueErroredActions();
  } catch {
    // The changes that weren't set aside can still be sent.
  }
  await syncOfflineActions();
}
