import { Platform } from 'react-native';

export const isAndroidOrBrowser = Platform.OS === 'android';

export const isBrowser = false;

export const osVersion = (): string => String(Platform.Version);
