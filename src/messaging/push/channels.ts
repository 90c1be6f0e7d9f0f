import { t } from '@/i18n/messages';
import { localNotifications } from '@/platform/notifications';

export const UP_NEXT_NOTIFICATION_ID = 'tavrel-up-next';
export const UP_NEXT_CHANNEL_ID = 'up-next';

/** The server names it in each push. */
export const DEFAULT_CHANNEL_ID = 'default';

/** Creates Android's loud channel. Call it before posting to `DEFAULT_CHANNEL_ID`. */
export async function ensureDefaultChannel(): Promise<void> {
  await localNotifications.setLoudChannel(DEFAULT_CHANNEL_ID, t('common.appName'));
}

// In the open app, "up next" is silent: the user sees the run.
localNotifications.showWhileInFront((id) => id === UP_NEXT_NOTIFICATION_ID);
