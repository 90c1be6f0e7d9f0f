import { type Permission, PermissionsAndroid, Platform } from 'react-native';

/**
 * Whether the installed app holds a permission of Android, such as "android.permission.RECEIVE_BOOT_COMPLETED".
 * Other systems don't know it and so need none: true.
 */
export const holdsAndroidPermission = async (name: string): Promise<boolean> =>
  Platform.OS !== 'android' || PermissionsAndroid.check(name as Permission);
