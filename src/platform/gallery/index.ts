import { requireOptionalNativeModule } from 'expo';
import { locate } from '../files/locate';
import type { FindGallery } from './types';

/** Null in a build without the package, where importing it would end the app. */
export const findGallery: FindGallery = () =>
  requireOptionalNativeModule('ExpoMediaLibraryNext') && {
    async askPermission() {
      const { requestPermissionsAsync } = await import('expo-media-library');
      return (await requestPermissionsAsync(true)).granted;
    },
    async add(path) {
      const { Asset } = await import('expo-media-library');
      await Asset.create(locate(path));
    },
  };
