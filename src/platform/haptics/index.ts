import { NotificationFeedbackType, notificationAsync } from 'expo-haptics';

/** Lets the phone pulse as a warning, where it can. */
export function pulseWarning(): void {
  notificationAsync(NotificationFeedbackType.Warning).catch(() => {});
}

export function pulseSuccess(): void {
  notificationAsync(NotificationFeedbackType.Success).catch(() => {});
}
