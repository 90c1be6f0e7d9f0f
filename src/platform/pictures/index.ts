import { ImageManipulator, SaveFormat, type SaveOptions } from 'expo-image-manipulator';
import {
  getCameraPermissionsAsync,
  getMediaLibraryPermissionsAsync,
  getPendingResultAsync,
  launchCameraAsync,
  launchImageLibraryAsync,
  requestCameraPermissionsAsync,
  requestMediaLibraryPermissionsAsync,
  UIImagePickerPreferredAssetRepresentationMode as Formats,
} from 'expo-image-picker';
import { openSystemSheet } from '../layers';
import type { Pictures, PictureSource } from './types';

// Both packages work in browsers too, with a file input and a canvas.

const pickWith =
  (launch: typeof launchCameraAsync): PictureSource['pick'] =>
  async ({ quality }) => {
    const { assets } = await openSystemSheet(() =>
      launch({
        mediaTypes: ['images'],
        quality,
        // By default, iPhones return their own format, which most browsers can't show.
        preferredAssetRepresentationMode: Formats.Compatible,
      }),
    );
    const picture = assets?.[0];
    if (!picture) return null;
    const { uri, width, height, fileSize: size, mimeType: type } = picture;
    return { uri, width, height, size, type };
  };

export const pictures: Pictures = {
  camera: {
    readPermission: getCameraPermissionsAsync,
    askPermission: requestCameraPermissionsAsync,
    pick: pickWith(launchCameraAsync),
  },
  gallery: {
    readPermission: () => getMediaLibraryPermissionsAsync(),
    askPermission: () => requestMediaLibraryPermissionsAsync(),
    pick: pickWith(launchImageLibraryAsync),
  },
  async takeLost() {
    const result = await getPendingResultAsync();
    const picture = result && 'assets' in result ? result.assets?.[0] : null;
    // A picture with an `assetId` is in the gallery already.
    return picture && !picture.assetId ? picture.uri : null;
  },
  async pickSeveral({ quality, limit }) {
    const { assets } = await openSystemSheet(() =>
      launchImageLibraryAsync({
        mediaTypes: ['images'],
        quality,
        allowsMultipleSelection: true,
        selectionLimit: limit,
      }),
    );
    // Browsers ignore the limit.
    return (assets ?? []).slice(0, limit).map(({ uri }) => uri);
  },
  toJpeg: (address, { quality, ...box }) =>
    copyOf(address, box, { format: SaveFormat.JPEG, compress: quality }),
  toPng: (address, box) => copyOf(address, box, { format: SaveFormat.PNG }),
};

async function copyOf(address: string, box: object, options: SaveOptions): Promise<string> {
  // Scaled while it is read: a whole picture of today's cameras fills the memory of older phones.
  const context = ImageManipulator.manipulate(address, box);
  try {
    const image = await context.renderAsync();
    try {
      return (await image.saveAsync(options)).uri;
    } finally {
      image.release();
    }
  } finally {
    context.release();
  }
}
