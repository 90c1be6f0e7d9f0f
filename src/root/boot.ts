import { getClient } from '@/core/backend/state';
import {
  beginOfficePermissionsRefresh,
  clearAllAuthCaches,
  getCachedCountry,
  getCachedRole,
  getCachedUserId,
  hydrateAuthCache,
  isOwner,
  setCachedUserId,
} from '@/core/identity';
import { withTimeout } from '@/core/net';
import { claimDataCachesFor } from '@/core/offline/caches';
import { isDefinitiveAuthFailure } from '@/core/session';
import { startLanguageSync, stopLanguageSync } from '@/i18n/language';
import { hydrateOnboardedUsers, markOnboarded } from '@/app/firstRun/firstRun';
import { network } from '@/platform/network';
import { enterWithCachedRole, loadMembership } from './membership';
import { resolveStartRoute, routeForRole, unknownStateRoute } from './startRoute';
import { type Root, SIGNED_OUT } from './root';
import {
  discardForeignStoredSession,
  getStoredSessionUserId,
  isRecoverableStoredSession,
  readStoredSession,
  removeStoredSession,
} from './storedSession';

const SESSION_MS = 6000;
const SET_SESSION_MS = 3000;
/** The time limit for loading the membership, and again for finding the start route. */
export const MEMBER_MS = 5000;
const SAFETY_MS = 15_000;
const STORED_SESSION_MS = 2000;
/** After this time without an answer, the phone's data lets a member in: see `admitAsKnown`. */
const KNOWN_MEMBER_MS = 1000;

/** Finds out whether somebody is signed in, and where they start. It never fails. */
export async function bootAuthGate(root: Root): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  try {
    await hydrateAuthCache();
    if (getCachedRole() === 'office') beginOfficePermissionsRefresh();
    await hydrateOnboardedUsers();
    // Only owners: other members have the country of their employer, and haven't set up a business.
    if (getCachedCountry() && isOwner()) markOnboarded(getCachedUserId());
    // Don't wait without a network: the backend's client takes long to give up on an expired session.
    if ((await network.read()).isConnected === false) await decideFromPhone(root, false);
    const knownId = knownMemberId();
    if (knownId) timer = setTimeout(() => void admitAsKnown(root, knownId), KNOWN_MEMBER_MS);
    await startFromClient(root);
  } catch {
    await startFromStorage(root).catch(() => endSignedOut(root));
  } finally {
    clearTimeout(timer);
  }
}

/** The cached user, if the phone's data is enough to choose their screens. */
function knownMemberId(): string | null {
  const [userId, role] = [getCachedUserId(), getCachedRole()];
  return role && unknownStateRoute(userId, role) !== 'Onboarding' ? userId : null;
}

/** On a weak signal, lets the member work with the phone's data. The boot goes on, and its result still counts. */
async function admitAsKnown(root: Root, userId: string): Promise<void> {
  const hasSession = (await getStoredSessionUserId()) === userId;
  const role = getCachedRole();
  if (!hasSession || !role || knownMemberId() !== userId || root.get().authGate !== 'booting') return;
  root.set({ role, startRoute: routeForRole(role), authGate: 'allowed' });
}

async function startFromClient(root: Root): Promise<void> {
  const { session } = (await withTimeout(getClient().auth.getSession(), SESSION_MS)).data;
  if (!session?.user) {
    if (await isRecoverableStoredSession()) throw new Error('session_refresh_pending');
    await discardForeignStoredSession();
    endSignedOut(root);
    return;
  }
  await adoptUser(session.user.id);
  // `handleAuthEvent` may have signed the user out meanwhile.
  if (root.get().authGate === 'signedOut') return endSignedOut(root);
  root.set({ session });
  if (session.user.user_metadata?.needs_password_change === true) root.set({ passwordChangePending: true });
  await admit(root, session.user.id);
}

/**
 * Starts from the stored session when the backend's client returns none: it may need a network to refresh the session.
 */
async function startFromStorage(root: Root): Promise<void> {
  const stored = await readStoredSession();
  const userId = stored?.user.id;
  if (!userId || ![null, userId].includes(getCachedUserId())) {
    await discardForeignStoredSession();
    endSignedOut(root);
    return;
  }
  await adoptUser(userId);
  const { access_token, refresh_token } = stored;
  if (access_token && refresh_token && (await checkRefused({ access_token, refresh_token }))) {
    await removeStoredSession();
    endSignedOut(root);
    return;
  }
  await admit(root, userId);
}

async function checkRefused(tokens: { access_token: string; refresh_token: string }): Promise<boolean> {
  const answer = await withTimeout(getClient().auth.setSession(tokens), SET_SESSION_MS).catch(() => null);
  if (!isDefinitiveAuthFailure(answer?.error)) return false;
  // The client may have refreshed the session itself meanwhile, which makes the tokens above invalid.
  const stored = await readStoredSession();
  return !stored?.refresh_token || stored.refresh_token === tokens.refresh_token;
}

/** Makes this the phone's user, and drops another user's caches. Returns the previous user's id. */
export async function adoptUser(userId: string): Promise<string | null> {
  const previousId = getCachedUserId();
  if (previousId && previousId !== userId) clearAllAuthCaches();
  await claimDataCachesFor(userId, previousId);
  setCachedUserId(userId);
  startLanguageSync();
  return previousId;
}

async function admit(root: Root, userId: string): Promise<void> {
  const isStillTheirs = () => getCachedUserId() === userId;
  await withTimeout(loadMembership(root, userId), MEMBER_MS).catch(
    () => isStillTheirs() && enterWithCachedRole(root, userId),
  );
  await withTimeout(resolveStartRoute(root, userId), MEMBER_MS).catch(
    () => isStillTheirs() && root.set({ startRoute: unknownStateRoute(userId, getCachedRole()) }),
  );
  if (isStillTheirs()) root.set({ authGate: 'allowed' });
}

function endSignedOut(root: Root): void {
  // Somebody has signed in meanwhile: `handleAuthEvent` lets them in.
  if (root.get().session) return;
  stopLanguageSync();
  clearAllAuthCaches();
  root.set(SIGNED_OUT);
}

/** Boots. If that takes too long, decides from the phone's data. Returns a function that cancels this decision. */
export function startBoot(root: Root): () => void {
  let timer = setTimeout(() => {
    void decideFromPhone(root, false);
    timer = setTimeout(() => void decideFromPhone(root, true), SAFETY_MS);
  }, SAFETY_MS);
  void bootAuthGate(root);
  return () => clearTimeout(timer);
}

async function decideFromPhone(root: Root, isLastCheck: boolean): Promise<void> {
  const isUndecided = () => root.get().authGate === 'booting';
  if (!isUndecided()) return;
  const isRecoverable = await withTimeout(isRecoverableStoredSession(), STORED_SESSION_MS).catch(() => null);
  if (!isUndecided()) return;

  const role = getCachedRole();
  if (isRecoverable === false) {
    await discardForeignStoredSession();
    if (isUndecided()) endSignedOut(root);
  } else if (role) {
    root.set({ role, startRoute: unknownStateRoute(getCachedUserId(), role), authGate: 'allowed' });
  } else if (isRecoverable === null) {
    root.set(SIGNED_OUT);
  } else if (isLastCheck) {
    root.set({ startRoute: 'Home', authGate: 'allowed' });
  }
}
