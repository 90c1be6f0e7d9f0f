// Import this first: it registers a task under the same name as we do below, and only the last one runs.
import 'expo-task-manager';
import { AppRegistry, Platform } from 'react-native';
import type { Headless } from './types';

/** Null on an iPhone, where timers run in the background without such a task. */
export const headless: Headless | null =
  Platform.OS === 'android'
    ? {
        onBackgroundStart: (task) => AppRegistry.registerHeadlessTask('expo-task-manager', () => task),
      }
    : null;
