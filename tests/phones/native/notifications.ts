import type { NotificationHandler, NotificationRequestInput, NotificationResponse } from 'expo-notifications';

// A phone whose user refuses notifications, unless a test says otherwise.

export const user = { allows: false };

export const TOKEN = 'ExponentPushToken[played]';

/** What the phone is to show later, by identifier. */
export const planned = new Map<string, NotificationRequestInput>();

export const dismissed: string[] = [];

/** Decides about notices while the app is open. Without it, they aren't shown. */
export const inFront: { handler?: NotificationHandler } = {};

let onResponse: ((response: NotificationResponse) => void) | undefined;

export function tapNotice(identifier: string, data: object): void {
  const notification = { date: Date.now(), request: { identifier, content: { data } } };
  onResponse?.({ actionIdentifier: 'default', notification } as NotificationResponse);
}

export const AndroidImportance = { DEFAULT: 5, HIGH: 6 };
export const AndroidNotificationVisibility = { PUBLIC: 1, SECRET: 3 };
export const SchedulableTriggerInputTypes = { DATE: 'date' };
export const IosAuthorizationStatus = { PROVISIONAL: 3 };

export const getPermissionsAsync = async () => ({ granted: user.allows, canAskAgain: true });
export const requestPermissionsAsync = getPermissionsAsync;
export const getExpoPushTokenAsync = async () => ({ type: 'expo', data: TOKEN });
export const getPresentedNotificationsAsync = async () => [];
export async function scheduleNotificationAsync(request: NotificationRequestInput): Promise<void> {
  if (request.trigger && 'date' in request.trigger) planned.set(request.identifier!, request);
}
export const getAllScheduledNotificationsAsync = async () => [...planned.values()];
export const cancelScheduledNotificationAsync = async (identifier: string) => void planned.delete(identifier);
export const dismissNotificationAsync = async (identifier: string) => void dismissed.push(identifier);
export const setNotificationHandler = (handler: NotificationHandler) => void (inFront.handler = handler);
export const setNotificationChannelAsync = async () => null;
export const setNotificationCategoryAsync = async () => null;
export const getLastNotificationResponse = () => null;
export function addNotificationResponseReceivedListener(listener: typeof onResponse): void {
  onResponse = listener;
}
export const addNotificationReceivedListener = () => ({ remove() {} });
