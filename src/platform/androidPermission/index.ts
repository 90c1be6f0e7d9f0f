import { type Permission, PermissionsAndroid, Platform } from 'react-native';

/**
 * Whether the installed app holds a permission of Android, such as "android.permission.RECEIVE_BOOT_COMPLETED". True
 * where the permission doesn't exist: on other systems, and before API level `sinceLevel`.
 */
export const holdsAndroidPermission = async (name: string, sinceLevel = 1): Promise<boolean> =>
  Platform.OS !== 'android' ||
  Number(Platform.Version) < sinceLevel ||
  PermissionsAndroid.check(name as Permission);
