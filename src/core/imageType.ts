const SIGNATURES = [
  [/^\xff\xd8\xff/, 'image/jpeg'],
  [/^\x89PNG/, 'image/png'],
  [/^GIF8/, 'image/gif'],
  [/^RIFF.{4}WEBP/s, 'image/webp'],
  [/^.{4}ftyp(?:hei|hev|mif1|msf1)/s, 'image/heic'],
] as const;

export type ImageType = (typeof SIGNATURES)[number][1];

export const IMAGE_START_BYTES = 12;

/** Reads the type from the file's first bytes, as file names are often wrong. `start` has a character for each byte. */
export const imageTypeOf = (start: string): ImageType | null =>
  start.length < IMAGE_START_BYTES
    ? null
    : (SIGNATURES.find(([signature]) => signature.test(start))?.[1] ?? null);
