import { DEFAULT_CHANNEL_ID, ensureDefaultChannel } from '@/messaging/push/channels';
import { localNotifications } from '@/platform/notifications';
import { push } from '@/platform/push';

interface SampleNotice {
  title: string;
  body: string;
  /** A tap on the notice opens the bank-feed screen with this `focus`. */
  focus: string;
}

/** Shows a sample notice as a notification of the phone. "in_app": the phone can't, so the screen must show it. */
export async function sendSampleNotification({ title, body, focus }: SampleNotice): Promise<'os' | 'in_app'> {
  if (!push) return 'in_app';
  try {
    // Must come first: Android asks for the permission only once the app has a channel.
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
