/*
 * Checks what pickStatement sends, refuses and deletes, with small blobs in place of picked files.
 * Content, name and claimed size are set apart from each other, so a test can let them disagree,
 * as with a PDF that is named a CSV.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { t } from '@/i18n/messages';
import { pickDocument } from '@/platform/documents';
import { files } from '@/platform/files';
import { pictures } from '@/platform/pictures';
import { pickStatement } from './pickStatement';

vi.mock('@/platform/documents', { spy: true });

/**
 * The first bytes are enough here, because a file without a telling name is recognised by its
 * start.
 */
const JPEG = Buffer.from([0xff, 0xd8, 0xff, 0xe0]);
const HEIC = Buffer.from('\0\0\0\x18ftypheic');
const ZIP = Buffer.from('PK\x03\x04\0\0\0\0\0\0\0\0\0\0');
/**
 * The é is one byte in latin1 and not valid UTF-8 there, so that case only passes if the decoder
 * falls back to another encoding.
 */
const CSV = 'Date,Details,Amount\n2026-03-02,José,90';
const PDF = '%PDF-1.7 a statement';
const MB = 1_000_000;

const onPicked = vi.fn(() => true);
const toJpeg = vi.spyOn(pictures, 'toJpeg');
const addressOf = (content: string | Buffer) =>
  URL.createObjectURL(new Blob([new Uint8Array(Buffer.from(content))]));

// Unless a test says otherwise, conversion fails, so readPhoto falls back to the original, which
// it accepts only as JPEG or PNG.
beforeEach(() => {
  onPicked.mockReturnValue(true);
  // Tests have no canvas to convert photos.
  toJpeg.mockReset().mockRejectedValue(new Error('There is no canvas'));
});

/**
 * The default name has no extension, so the content must tell the type unless a case gives a name.
 */
function pickFile(content: string | Buffer, file: { name?: string; size?: number }, csvOnly = false) {
  vi.mocked(pickDocument).mockResolvedValue({ uri: addressOf(content), name: 'statement', ...file });
  return pickStatement('file', { csvOnly, onPicked });
}

const inBase64 = (content: string | Buffer) => ({ fileBase64: Buffer.from(content).toString('base64') });

// The sizes lie exactly on the limits, which are still allowed: 1,000,000 bytes for a CSV and
// 10,000,000 for a PDF.
test.each([
  ['a CSV', CSV, { name: 'a.csv', size: MB }, { csvText: CSV }],
  ['one with the letters of Windows', Buffer.from(CSV, 'latin1'), { name: 'a.csv' }, { csvText: CSV }],
  ['a PDF', PDF, { name: 'a.pdf', size: 10 * MB }, inBase64(PDF)],
  ['a PDF without a telling name', PDF, {}, inBase64(PDF)],
  ['a PDF that is named a CSV', PDF, { name: 'a.csv' }, inBase64(PDF)],
  ['a photo without a telling name', JPEG, {}, inBase64(JPEG)],
])('%s is sent', async (_case, content, file, expected) => {
  expect(await pickFile(content, file)).toEqual(expected);
});

// One byte over the limit is refused by the claimed size, before the content is read. Without a
// claimed size, the 1,000,001 characters are only noticed after decoding.
test.each([
  ['a large CSV', CSV, { name: 'a.csv', size: MB + 1 }, false, 'invoices.reconcileFileTooBig'],
  ['one whose size isn’t told', 'x'.repeat(MB + 1), { name: 'a.csv' }, false, 'invoices.reconcileFileTooBig'],
  ['a large PDF', PDF, { name: 'a.pdf', size: 10 * MB + 1 }, false, 'invoices.reconcileFileTooBig'],
  ['a spreadsheet', ZIP, { name: 'a.xlsx' }, false, 'invoices.reconcileUnsupportedFormat'],
  ['a photo that can’t be read', HEIC, { name: 'a.heic' }, false, 'invoices.reconcilePhotoFormat'],
  ['a PDF without card payments', PDF, {}, true, 'phase7.csvOnlyExplanation'],
  ['one that is named a CSV', PDF, { name: 'a.csv' }, true, 'phase7.csvOnlyExplanation'],
] as const)('%s is refused', async (_case, content, file, csvOnly, text) => {
  await expect(pickFile(content, file, csvOnly)).rejects.toThrow(t(text));
});

test('a photo is sent as a JPEG that fits, and no copy of it stays', async () => {
  const jpeg = addressOf(JPEG);
  toJpeg.mockResolvedValue(jpeg);
  // At 20000 pixels the height is over the limit, so only maxHeight is passed on.
  const photo = { uri: addressOf(HEIC), width: 1080, height: 20000 };
  vi.spyOn(pictures.gallery, 'pick').mockResolvedValue(photo);

  expect(await pickStatement('gallery', { csvOnly: false, onPicked })).toEqual(inBase64(JPEG));
  expect(toJpeg).toHaveBeenCalledWith(photo.uri, { maxHeight: 7900, quality: 0.8 });
  // Two files have to go: the converted JPEG and the picked photo.
  expect(await Promise.all([jpeg, photo.uri].map((address) => files.sizeAt(address)))).toEqual([null, null]);
});

test('a file that nobody waits for any more is removed unread', async () => {
  onPicked.mockReturnValue(false);
  // Shows that onPicked is asked before any reading, while the copy is still deleted.
  const read = vi.spyOn(files, 'bytesAt');
  expect(await pickFile(CSV, { name: 'a.csv' })).toBeNull();
  expect(read).not.toHaveBeenCalled();
  const { uri } = (await vi.mocked(pickDocument).mock.results[0]!.value) as { uri: string };
  expect(await files.sizeAt(uri)).toBeNull();
});

test('without the right to the camera there is no photo', async () => {
  vi.spyOn(pictures.camera, 'askPermission').mockResolvedValue({ granted: false, canAskAgain: true });
  await expect(pickStatement('camera', { csvOnly: false, onPicked })).rejects.toThrow(
    t('jobCard.cameraPermissionBody'),
  );
});
