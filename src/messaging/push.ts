// The phone takes no push notifications yet.

export async function registerForPushNotifications(_userId: string): Promise<void> {}

/** So that the phone hears no more of the member who signs out. Call it before the sign-out. */
export async function unregisterPushToken(): Promise<void> {}

/** Called whenever the screens are ready to be opened by a tap. */
export function setupNotificationResponseHandler(): void {}
