import * as Notifications from 'expo-notifications';
import { Platform } from 'react-native';
import type { LocalNotifications } from './types';

export const localNotifications: LocalNotifications = {
  readPermission: Notifications.getPermissionsAsync,
  async ensureQuietChannel(id, name) {
    if (Platform.OS !== 'android' || (await Notifications.getNotificationChannelAsync(id))) return;
    await Notifications.setNotificationChannelAsync(id, {
      name,
      importance: Notifications.AndroidImportance.DEFAULT,
      lockscreenVisibility: Notifications.AndroidNotificationVisibility.SECRET,
      sound: null,
      enableVibrate: false,
      showBadge: false,
    });
  },
  async setLoudChannel(id, name) {
    if (Platform.OS !== 'android') return;
    // Without `sound`, the channel plays the phone's default sound.
    await Notifications.setNotificationChannelAsync(id, {
      name,
      importance: Notifications.AndroidImportance.HIGH,
      vibrationPattern: [0, 250, 250, 250],
    });
  },
  async setChannel(id, name, { isPrivate }) {
    if (Platform.OS !== 'android') return;
    const { PUBLIC, SECRET } = Notifications.AndroidNotificationVisibility;
    await Notifications.setNotificationChannelAsync(id, {
      name,
      importance: Notifications.AndroidImportance.DEFAULT,
      lockscreenVisibility: isPrivate ? SECRET : PUBLIC,
    });
  },
  async post({ id, channelId, ...content }) {
    await Notifications.scheduleNotificationAsync({ identifier: id, content, trigger: { channelId } });
  },
  async plan({ id, channelId, ...content }, atMs) {
    const trigger = { type: Notifications.SchedulableTriggerInputTypes.DATE, date: atMs, channelId } as const;
    await Notifications.scheduleNotificationAsync({ identifier: id, content, trigger });
  },
  plannedIds: async () =>
    (await Notifications.getAllScheduledNotificationsAsync()).map(({ identifier }) => identifier),
  cancelPlanned: Notifications.cancelScheduledNotificationAsync,
  dismiss: Notifications.dismissNotificationAsync,
  shownIds: async () =>
    (await Notifications.getPresentedNotificationsAsync()).map(({ request }) => request.identifier),
  showWhileInFront(isQuiet) {
    Notifications.setNotificationHandler({
      async handleNotification({ request }) {
        const isLoud = !isQuiet(request.identifier);
        return {
          shouldShowList: true,
          shouldShowBanner: isLoud,
          shouldPlaySound: isLoud,
          shouldSetBadge: false,
        };
      },
    });
  },
};
