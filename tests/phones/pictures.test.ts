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

test('a photo whose app Android had ended is found at the next start, and one from the gallery is there already', async () => {
  const lost = (assetId: string | null) => ({ assets: [{ uri: 'file:///photo.jpg', assetId }] });
  ExponentImagePicker.getPendingResultAsync.mockResolvedValueOnce(lost(null));
  expect(await pictures.takeLost()).toBe('file:///photo.jpg');
  ExponentImagePicker.getPendingResultAsync.mockResolvedValueOnce(lost('12'));
  expect(await pictures.takeLost()).toBeNull();
});
