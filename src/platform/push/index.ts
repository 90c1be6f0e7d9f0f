import { isDevice } from 'expo-device';
import * as Notifications from 'expo-notifications';
import type { NoticeTap, Push, PushPermission } from './types';

export const push: Push | null = {
  isRealPhone: () => isDevice,
  readPermission: async () => permissionOf(await Notifications.getPermissionsAsync()),
  askPermission: async () => permissionOf(await Notifications.requestPermissionsAsync()),
  token: async (projectId) => (await Notifications.getExpoPushTokenAsync({ projectId })).data || null,
  async setCategoryButton(category, { id, title }) {
    await Notifications.setNotificationCategoryAsync(category, [
      { identifier: id, buttonTitle: title, options: { opensAppToForeground: true } },
    ]);
  },
  onTap(listener) {
    Notifications.addNotificationResponseReceivedListener((response) => listener(tapOf(response)));
  },
  onReceive(listener) {
    const subscription = Notifications.addNotificationReceivedListener(({ request }) =>
      listener(request.content.data),
    );
    return () => subscription.remove();
  },
  takeLaunchTap() {
    const response = Notifications.getLastNotificationResponse();
    if (!response) return null;
    Notifications.clearLastNotificationResponse();
    return tapOf(response);
  },
};

const permissionOf = ({
  granted,
  canAskAgain,
  ios,
}: Notifications.NotificationPermissionsStatus): PushPermission => ({
  granted,
  canAskAgain,
  isProvisional: ios?.status === Notifications.IosAuthorizationStatus.PROVISIONAL,
});

const tapOf = ({ actionIdentifier, notification }: Notifications.NotificationResponse): NoticeTap => ({
  id: notification.request.identifier,
  date: notification.date,
  action: actionIdentifier,
  data: notification.request.content.data,
});
