import { Platform } from 'react-native';

export const isAndroid = Platform.OS === 'android';

export const isBrowser = false;

/** Of the operating system, as it names it. */
export const osVersion = (): string => String(Platform.Version);
