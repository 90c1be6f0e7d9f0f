import { expect, test, vi } from 'vitest';
import { pictures } from '@/platform/pictures';
import { launchGallery } from './pickers';

test('a browser opens the gallery without a pause: Safari opens nothing once the tap is over', async () => {
  vi.useFakeTimers();
  vi.stubGlobal('document', { getAnimations: () => [] });
  const pick = vi.spyOn(pictures.gallery, 'pick').mockResolvedValue(null);
  void launchGallery();
  await vi.advanceTimersByTimeAsync(0);
  expect(pick).toHaveBeenCalledOnce();
});
