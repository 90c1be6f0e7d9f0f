// Import this first: it registers its own task under the name that is used below, and the last one runs.
import 'expo-task-manager';
import { AppRegistry, Platform } from 'react-native';
import type { Headless } from './types';

/** On an iPhone there is none: the system itself gives background work its time. */
export const headless: Headless | null =
  Platform.OS === 'android'
    ? {
        onBackgroundStart: (task) => AppRegistry.registerHeadlessTask('expo-task-manager', () => task),
      }
    : null;
