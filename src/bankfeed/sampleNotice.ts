import { DEFAULT_CHANNEL_ID, ensureDefaultChannel } from '@/messaging/push/channels';
import { localNotifications } from '@/platform/notifications';
import { push } from '@/platform/push';

interface SampleNotice {
  title: string;
  body: string;
  /** What the tap on it leads to on the bank-feed screen. */
  focus: string;
}

/** Shows a notice of the sample as the phone shows real ones. "in_app": it couldn't, so the screen must. */
export async function sendSampleNotification({ title, body, focus }: SampleNotice): Promise<'os' | 'in_app'> {
  if (!push) return 'in_app';
  try {
    // First: Android asks for the permission only once the app has a channel.
    await ensureDefaultChannel();
    const { granted, canAskAgain } = await push.readPermission();
    if (!granted && !(canAskAgain && (await push.askPermission()).granted)) return 'in_app';
    await localNotifications.post({
      id: 'bank-feed-sample',
      channelId: DEFAULT_CHANNEL_ID,
      title,
      body,
      data: { screen: 'BankFeed', params: { focus } },
    });
    return 'os';
  } catch {
    return 'in_app';
  }
}
