import { t } from '@/i18n/messages';
import { localNotifications } from '@/platform/notifications';

export const UP_NEXT_NOTIFICATION_ID = 'tavrel-up-next';
export const UP_NEXT_CHANNEL_ID = 'up-next';

/** The server names this channel in each push. */
export const DEFAULT_CHANNEL_ID = 'default';

/** Creates Android's loud channel. Call it before posting to `DEFAULT_CHANNEL_ID`. */
export async function ensureDefaultChannel(): Promise<void> {
  await localNotifications.setLoudChannel(DEFAULT_CHANNEL_ID, t('common.appName'));
}

// While the app is open, notices come with a banner and a sound, except the one for which this function returns true:
// the app itself shows the next job.
localNotifications.showWhileInFront((id) => id === UP_NEXT_NOTIFICATION_ID);
