import { File, Paths } from 'expo-file-system';
import { jest } from '@jest/globals';
import type { ImagePickerOptions } from 'expo-image-picker';

// A phone's camera and gallery, and its tool that makes pictures smaller.

const allowed = async () => ({ granted: true, canAskAgain: true });
const leave = async (_options?: ImagePickerOptions): Promise<{ assets: object[] | null }> => ({
  assets: null,
});

/** Its user leaves each picker without a picture, unless a test says otherwise. */
export const ExponentImagePicker = {
  getCameraPermissionsAsync: allowed,
  getMediaLibraryPermissionsAsync: allowed,
  requestCameraPermissionsAsync: allowed,
  requestMediaLibraryPermissionsAsync: allowed,
  launchCameraAsync: jest.fn(leave),
  launchImageLibraryAsync: jest.fn(leave),
  getPendingResultAsync: jest.fn(async (): Promise<object | null> => null),
};

let made = 0;

/** Stores the size that was asked for, in place of the picture. */
export const ExpoImageManipulator = {
  manipulate: (_uri: string, box: object) => ({
    renderAsync: async () => ({
      async saveAsync() {
        const copy = new File(Paths.cache, `ImageManipulator-${++made}.jpg`);
        copy.create();
        await copy.write(JSON.stringify(box));
        return { uri: copy.uri };
      },
      release() {},
    }),
    release() {},
  }),
};
