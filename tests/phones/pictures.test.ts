import { expect, test } from '@jest/globals';
import { pictures } from '@/platform/pictures';
import { ExponentImagePicker } from './native/pictures';

test('a picture of an iPhone’s gallery comes in a format that browsers show', async () => {
  ExponentImagePicker.launchImageLibraryAsync.mockImplementation(async (options) => {
    const kind = options?.preferredAssetRepresentationMode === 'compatible' ? 'jpg' : 'heic';
    return { assets: [{ uri: `file:///photo.${kind}`, width: 4000, height: 3000 }] };
  });
  const picked = await pictures.gallery.pick({ quality: 0.6 });
  expect(picked?.uri).toBe('file:///photo.jpg');
});
