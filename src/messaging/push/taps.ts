import {
  navigateFromNotification,
  openSupportThreadFromNotification,
  openWhatsNewFromNotification,
  pushFromNotification,
} from '@/app/navigation/ref';
import { getCachedUserId } from '@/core/identity';
import { messageOf, pause } from '@/core/net';
import { resumeEvents } from '@/core/session';
import { buildSettings } from '@/core/buildSettings';
import { t } from '@/i18n/messages';
import { links } from '@/platform/links';
import { push } from '@/platform/push';
import type { NoticeTap } from '@/platform/push/types';
import { BANK_FEED_PAID_CATEGORY, destinationOf, UNDO_ACTION } from './destination';
import { openHomeInMaps, readKeptHomeAddress } from './headHome';
import { fetchHomeAddress, sessionUserId } from './pushData';

/** Lets the app come to the front before its screen changes. */
const SETTLE_MS = 100;

let isInstalled = false;
let lastTapKey: string | null = null;

/** Called whenever the screens are ready to be opened by a tap. Only the first call counts. */
export function setupNotificationResponseHandler(): void {
  if (!push || isInstalled) return;
  isInstalled = true;
  void registerBankFeedPaidCategory();
  push.onTap(takeTap);
  try {
    const launchTap = push.takeLaunchTap();
    if (launchTap) takeTap(launchTap);
  } catch {
    // If the tap can't be read, the app opens as usual.
  }
}

/** Adds an "Undo" button to notices of matched bank payments. If that fails, they come without the button. */
async function registerBankFeedPaidCategory(): Promise<void> {
  const button = { id: UNDO_ACTION, title: t('bankFeed.undo') };
  await push?.setCategoryButton(BANK_FEED_PAID_CATEGORY, button).catch(() => {});
}

function takeTap(tap: NoticeTap): void {
  // The tap that starts the app can come twice. Different notices can share an id, but not the date.
  const key = tap.id ? `${tap.id}|${tap.date}` : null;
  if (key && key === lastTapKey) return;
  lastTapKey = key;
  follow(tap).catch((error) => console.warn('[push] Tap not followed:', messageOf(error)));
}

async function follow(tap: NoticeTap): Promise<void> {
  const destination = destinationOf(tap, buildSettings.siteUrl());
  if (!destination) return;
  if (destination.to === 'headHome') return headHome();
  if (destination.to === 'page') return links.open(destination.url);

  await pause(SETTLE_MS);
  switch (destination.to) {
    case 'supportThread':
      return openSupportThreadFromNotification();
    case 'whatsNew':
      return openWhatsNewFromNotification();
    case 'clientMessages':
      return pushFromNotification('ClientDetails', { clientId: destination.clientId, tab: 'messages' });
    case 'screen':
      navigateFromNotification(destination.name, destination.params);
      // If the notice leads to the screen that is already open, that screen has to reload to show the news.
      return resumeEvents._emit('routine');
  }
}

async function headHome(): Promise<void> {
  const userId = getCachedUserId() ?? (await sessionUserId());
  if (!userId) return;
  await openHomeInMaps(await fetchHomeAddress(userId).catch(() => readKeptHomeAddress(userId)));
}
