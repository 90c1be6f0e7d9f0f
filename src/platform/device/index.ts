import { Platform } from 'react-native';

export const isAndroid = Platform.OS === 'android';

export const isBrowser = false;

export const osVersion = (): string => String(Platform.Version);
