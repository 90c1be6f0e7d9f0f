import { localNotifications } from '@/platform/notifications';

export const UP_NEXT_NOTIFICATION_ID = 'tavrel-up-next';
export const UP_NEXT_CHANNEL_ID = 'up-next';

// Who has just tapped Done is looking at the run already.
localNotifications?.showWhileInFront((id) => id === UP_NEXT_NOTIFICATION_ID);

// The phone takes no push notifications yet.

export async function registerForPushNotifications(_userId: string): Promise<void> {}

/** So that the phone hears no more of the member who signs out. Call it before the sign-out. */
export async function unregisterPushToken(): Promise<void> {}

/** Called whenever the screens are ready to be opened by a tap. */
export function setupNotificationResponseHandler(): void {}
