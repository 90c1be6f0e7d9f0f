import { impactAsync, NotificationFeedbackType, notificationAsync, selectionAsync } from 'expo-haptics';

export function pulseWarning(): void {
  notificationAsync(NotificationFeedbackType.Warning).catch(() => {});
}

export function pulseSuccess(): void {
  notificationAsync(NotificationFeedbackType.Success).catch(() => {});
}

/** The firmer tap that answers a long press. */
export function pulseImpact(): void {
  impactAsync().catch(() => {});
}

/** The light tap that goes with choosing something. */
export function pulseSelection(): void {
  selectionAsync().catch(() => {});
}
