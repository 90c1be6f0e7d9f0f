import type { Picture } from '@/platform/camera/types';

const LARGEST_AREA = 2_300_000;
const BLANK_BYTES_PER_PIXEL = 0.02;
const BLANK_BYTES = 80_000;

/** The largest size up to `LARGEST_AREA`, or else the smallest. */
export function choosePictureSize(sizes: string[]): string | undefined {
  const known = sizes
    .map((size) => {
      const [width, height] = size.split('x').map(Number);
      return { size, area: width! * height! };
    })
    .filter(({ area }) => area > 0);
  const upward = [...known].sort((a, b) => a.area - b.area);
  const downward = [...known].sort((a, b) => b.area - a.area);
  return (downward.find(({ area }) => area <= LARGEST_AREA) ?? upward[0])?.size;
}

/** Some cameras now and then return a black picture, whose file is very small. */
export function looksBlank({ width, height }: Omit<Picture, 'uri'>, bytes: number): boolean {
  const pixels = width * height;
  return pixels ? bytes / pixels < BLANK_BYTES_PER_PIXEL : bytes > 0 && bytes < BLANK_BYTES;
}
