import { expect, test } from 'vitest';
import { choosePictureSize, looksBlank } from './cameraRules';

test.each([
  ['the largest that a photo needs', ['4000x3000', '1920x1080', '1600x1200', '1280x720'], '1920x1080'],
  ['the smallest of too large ones', ['4000x3000', '2560x1440'], '2560x1440'],
  ['words and zeros are no sizes', ['Photo', '0x9000', '640x480'], '640x480'],
  ['none', [], undefined],
])('picture size: %s', (_case, sizes, chosen) => {
  expect(choosePictureSize(sizes)).toBe(chosen);
});

test.each([
  [1920, 1080, 40_000, true],
  [1920, 1080, 42_000, false],
  [1920, 1080, 0, true],
  [0, 0, 79_999, true],
  [0, 0, 80_000, false],
  [0, 0, 0, false],
])('a picture of %i x %i with %i bytes is blank: %s', (width, height, bytes, isBlank) => {
  expect(looksBlank({ width, height }, bytes)).toBe(isBlank);
});
