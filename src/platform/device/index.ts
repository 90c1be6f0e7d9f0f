import { Platform } from 'react-native';

/** Of the operating system, as it names it. */
export const osVersion = (): string => String(Platform.Version);
