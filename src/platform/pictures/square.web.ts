/** Safari on phones draws nothing on a larger canvas. */
const LONGEST_SIDE = 4096;

/** The middle of a picture, as JPEG. */
export async function squareOf(address: string, quality: number): Promise<string> {
  const picture = new Image();
  picture.src = address;
  await picture.decode();
  const { naturalWidth: width, naturalHeight: height } = picture;
  const shorter = Math.min(width, height);

  const canvas = document.createElement('canvas');
  const side = Math.min(shorter, LONGEST_SIDE);
  canvas.width = side;
  canvas.height = side;
  const pen = canvas.getContext('2d')!;
  // JPEG knows no transparency: a logo without a background would get a black one.
  pen.fillStyle = 'white';
  pen.fillRect(0, 0, side, side);
  pen.drawImage(picture, (width - shorter) / 2, (height - shorter) / 2, shorter, shorter, 0, 0, side, side);

  const square = await new Promise<Blob | null>((done) => canvas.toBlob(done, 'image/jpeg', quality));
  if (!square) throw new Error('The browser could not cut the picture');
  return URL.createObjectURL(square);
}
