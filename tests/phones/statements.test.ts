import { expect, jest, test } from '@jest/globals';
import { File, Paths } from 'expo-file-system';
import { pickStatement } from '@/bankfeed/reconcile/pickStatement';
import { files } from '@/platform/files';
import { ExponentImagePicker } from './native/pictures';

const options = { csvOnly: false, onPicked: () => true };

async function aPhotoIn(folder: typeof Paths.cache) {
  const file = new File(folder, 'photo.heic');
  file.create();
  await file.write('a photo');
  return file;
}

test('a photo of a statement is sent smaller, and only the gallery keeps it', async () => {
  const [taken, kept] = await Promise.all([aPhotoIn(Paths.cache), aPhotoIn(Paths.document)]);
  const size = { width: 4000, height: 3000 };
  ExponentImagePicker.launchCameraAsync.mockResolvedValue({ assets: [{ uri: taken.uri, ...size }] });
  ExponentImagePicker.launchImageLibraryAsync.mockResolvedValue({ assets: [{ uri: kept.uri, ...size }] });

  const sent = { fileBase64: btoa('{"maxWidth":2200}') };
  expect(await pickStatement('camera', options)).toEqual(sent);
  expect(await pickStatement('gallery', options)).toEqual(sent);
  expect(Paths.cache.list()).toEqual([]);
  expect(kept.exists).toBe(true);
});

test('the start of a file is read without the rest', async () => {
  const photo = await aPhotoIn(Paths.cache);
  const whole = jest.spyOn(File.prototype, 'bytes');
  expect(await files.startAt(photo.uri, 3)).toEqual(new TextEncoder().encode('a p'));
  expect(whole).not.toHaveBeenCalled();
});
