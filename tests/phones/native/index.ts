// Stand-ins for the native modules. Everything above them is real: the package's JavaScript where that runs here, and
// our own files in `src/platform/`.
//
// A new native package gets a line here: its maker's own mock if it ships one, else a small file in this folder. Expo's
// preset already answers calls to Expo's modules with nothing, which may be enough.
import { jest } from '@jest/globals';
import 'react-native-gesture-handler/jestSetup.js';
import './engine';
import './cardKit';
import './location';
import './printer';

// Mocks by the packages' makers
jest.mock('@react-native-community/netinfo', () =>
  require('@react-native-community/netinfo/jest/netinfo-mock.js'),
);
jest.mock(
  'react-native-safe-area-context',
  () => require('react-native-safe-area-context/jest/mock').default,
);

// Our own mocks. Sentry never starts without its native part, and compiling its many files would slow the first run.
jest.mock('@sentry/react-native', () => ({}));
jest.mock('expo/src/winter/fetch/ExpoFetchModule', () => require('./network'));
jest.mock('expo-crypto', () => require('./crypto'));
jest.mock('expo-device', () => ({ isDevice: true, getUptimeAsync: async () => 60_000 }));
jest.mock('../../../node_modules/expo-location/build/ExpoLocation', () => require('./location').ExpoLocation);
jest.mock('expo-task-manager/build/ExpoTaskManager', () => require('./location').ExpoTaskManager);
jest.mock('expo-notifications', () => require('./notifications'));
jest.mock('expo-file-system/legacy', () => require('./files'));
jest.mock('expo-image-picker/src/ExponentImagePicker', () => require('./pictures').ExponentImagePicker);
jest.mock(
  '../../../node_modules/expo-image-manipulator/build/NativeImageManipulatorModule',
  () => require('./pictures').ExpoImageManipulator,
);
jest.mock('expo-sqlite/kv-store', () => require('./keyValueStore'));
jest.mock('../../../node_modules/expo-updates/build/ExpoUpdates', () => require('./updates').ExpoUpdates);
jest.mock('react-native/Libraries/Modal/Modal', () => require('./Modal'));
jest.mock('react-native/Libraries/Components/ToastAndroid/ToastAndroid', () => require('./toast'));
jest.mock('react-native-maps', () => require('./maps'));
jest.mock('react-native-gesture-handler/lib/module/handlers/gestures/installUIRuntimeBindings', () => ({
  installUIRuntimeBindings() {},
}));
