import { confirmDialog } from '@/core/dialogs';
import { getCachedUserId } from '@/core/identity';
import { messageOf, withTimeout } from '@/core/net';
import { buildSettings } from '@/core/buildSettings';
import { t } from '@/i18n/messages';
import { links } from '@/platform/links';
import { push } from '@/platform/push';
import type { Push } from '@/platform/push/types';
import { storage } from '@/platform/storage';
import { ensureDefaultChannel } from './channels';
import { clearPushToken, checkPushTokenSaved, savePushToken, sessionUserId } from './pushData';

const TOKEN_KEY = 'push_token_registered';
const ASKED_KEY = 'push_permission_asked_at';

const ASK_AGAIN_MS = 30 * 24 * 60 * 60_000;
const SESSION_MS = 1500;

/** Whether the phone didn't allow notices when the app last tried to register it. */
let isRefused = false;

/** Asks for the permission at most once a month, and sends this phone's push token to the backend. Never throws. */
export async function registerForPushNotifications(userId: string): Promise<void> {
  if (!push) return;
  if (!push.isRealPhone()) return console.log('[push] Skipping — not a physical device');
  try {
    // Must come first: Android doesn't ask the user for the permission before the app has a channel.
    await ensureDefaultChannel();
    isRefused = !(await obtainPermission(push));
    if (isRefused) return;
    const token = await push.token(buildSettings.pushProjectId());
    if (token) await register(userId, token);
    else console.log('[push] No token returned');
  } catch (error) {
    console.warn('[push] Registration failed:', messageOf(error));
  }
}

/** Call it on the return to the app: the user may have allowed notices in the phone's settings meanwhile. */
export async function registerOnceAllowed(): Promise<void> {
  const userId = isRefused && getCachedUserId();
  if (userId && (await getPushPermissionStatus())) await registerForPushNotifications(userId);
}

async function obtainPermission(phone: Push): Promise<boolean> {
  const { granted, canAskAgain } = await phone.readPermission();
  if (granted) return true;
  const askedAt = Number(await storage.get(ASKED_KEY).catch(() => null)) || 0;
  if (Date.now() - askedAt < ASK_AGAIN_MS) return false;
  await storage.set(ASKED_KEY, String(Date.now()));
  if (canAskAgain) return (await phone.askPermission()).granted;

  const wantsSettings = await confirmDialog({
    title: t('settings.pushDisabledTitle'),
    message: t('settings.pushDisabledBody'),
    confirmText: t('settings.openSettings'),
    cancelText: t('settings.notNow'),
  });
  if (wantsSettings) await links.openSettings();
  return false;
}

async function register(userId: string, token: string): Promise<void> {
  // Only the sign-out reads the stored token, so notices work even if it can't be stored.
  storage.set(TOKEN_KEY, token).catch(() => {});
  if (await checkPushTokenSaved(userId, token).catch(() => false)) return;
  try {
    await savePushToken(userId, token);
    console.log('[push] Token saved');
  } catch (error) {
    console.warn('[push] Failed to save token:', messageOf(error));
  }
}

/**
 * Stops the member's notices on all other phones. Call it after a change of password: it signs these phones out, but a
 * lost one would go on showing clients' names. Never throws.
 */
export async function registerOnlyThisPhone(): Promise<void> {
  try {
    const userId = await sessionUserId();
    if (!userId) return;
    await savePushToken(userId, null);
    if (await getPushPermissionStatus()) await registerForPushNotifications(userId);
  } catch (error) {
    console.warn("[push] Failed to stop other phones' notices:", messageOf(error));
  }
}

/** Stops the member's notices on this phone. Call it before the sign-out. Never throws. */
export async function unregisterPushToken(): Promise<void> {
  try {
    const token = await storage.get(TOKEN_KEY);
    const userId = token && (await withTimeout(sessionUserId(), SESSION_MS));
    if (!token || !userId) return;
    await clearPushToken(userId, token).then(
      () => storage.remove(TOKEN_KEY),
      (error) => console.warn('[push] Failed to clear token on sign-out:', messageOf(error)),
    );
  } catch (error) {
    console.warn('[push] Unregister failed:', messageOf(error));
  }
}

/** Whether notices are allowed. True where the platform can't say, so that nobody is warned without cause. */
export async function getPushPermissionStatus(): Promise<boolean> {
  const permission = await push?.readPermission().catch(() => null);
  return !permission || permission.granted || permission.isProvisional;
}
