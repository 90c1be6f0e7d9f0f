import 'fake-indexeddb/auto';
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { __registerDialogHost } from './dialogs';
import { setCachedBusinessId, setCachedUserId } from './identity';
import { files } from '@/platform/files';
import { shareFile } from '@/platform/share';
import { signInApp } from '../../tests/support/app';
import { freshBackend } from '../../tests/support/backend';
import { people } from '../../tests/support/people';
import {
  deleteReceiptPhoto,
  getReceiptSignedUrl,
  normalizeReceiptImage,
  openReceipt,
  readReceiptAsBase64,
  receiptKind,
  sniffReceiptImageType,
  uploadReceiptPhoto,
} from './receipts';

vi.mock('@/platform/share', () => ({ shareFile: vi.fn(async () => 'shared') }));

const LARGEST = 10 * 1024 * 1024;
const backend = freshBackend();
const { owner } = people;
const shown: string[] = [];

const fileOf = (...parts: BlobPart[]) => URL.createObjectURL(new Blob(parts));
const startingWith = (start: string, length = 20) => Buffer.from(start.padEnd(length, '.'), 'latin1');

beforeAll(() => void __registerDialogHost(async ({ message }) => void shown.push(message!)));
beforeEach(async () => {
  shown.length = 0;
  backend.faults.reset();
  await signInApp(backend, 'owner');
  setCachedUserId(owner.id);
  setCachedBusinessId(owner.id);
});

async function storedType(path: string) {
  const { rows } = await backend.regions.AU.db.query('select metadata from storage.objects where name = $1', [
    path,
  ]);
  return rows[0]?.metadata.mimetype;
}

test.each([
  ['\xff\xd8\xff\xe0', 'image/jpeg', 'jpg'],
  ['\x89PNG\r\n', 'image/png', 'png'],
  ['GIF89a', 'image/gif', 'gif'],
  ['RIFF\n\0\0\0WEBPVP8', 'image/webp', 'webp'],
  ['\0\0\0\x18ftypheic', 'image/heic', 'heic'],
  ['RIFF\n\0\0\0WAVE', null, 'jpg'],
])('a file that starts with %j is stored as %s', async (start, type, extension) => {
  const file = startingWith(start);
  expect(sniffReceiptImageType(file.toString('base64'))).toBe(type);
  const path = await uploadReceiptPhoto(fileOf(file));
  expect(path).toMatch(new RegExp(`^${owner.id}/receipts/\\d+\\.${extension}$`));
  expect(await storedType(path!)).toBe(type ?? 'image/jpeg');
});

test.each(['', '%%%', startingWith('\xff\xd8\xff', 11).toString('base64')])('%j is no image', (base64) => {
  expect(sniffReceiptImageType(base64)).toBeNull();
});

test('stores and reads up to 10 MiB', async () => {
  expect(await uploadReceiptPhoto(fileOf(new Uint8Array(LARGEST)))).not.toBeNull();
  const tooLarge = fileOf(new Uint8Array(LARGEST + 1));
  expect(await uploadReceiptPhoto(tooLarge)).toBeNull();
  expect(await readReceiptAsBase64(tooLarge)).toBeNull();
  expect(shown).toEqual(['This photo is 10.0 MB. Maximum is 10 MB.', 'Receipt must be under 10 MB.']);
});

test('a photo that can’t be stored is told as null alone, one that is gone in words', async () => {
  const photo = fileOf('photo');
  expect(await normalizeReceiptImage(photo)).toBe(photo);
  backend.faults.next({ method: 'POST', path: /expense-receipts/ }, 'cut');
  expect(await uploadReceiptPhoto(photo)).toBeNull();
  expect(shown).toEqual([]);
  URL.revokeObjectURL(photo);
  expect(await uploadReceiptPhoto(photo)).toBeNull();
  expect(await readReceiptAsBase64(photo)).toBeNull();
  expect(shown).toEqual(['The receipt photo could not be read.']);
});

test.each([
  ['a/receipts/1.PDF?download=1', 'pdf'],
  ['a/1.heif', 'heic'],
  ['a/1.htm', 'text'],
  ['a/1.jpg', 'image'],
  ['pdf', 'image'],
])('%s is opened as %s', (path, kind) => {
  expect(receiptKind(path)).toBe(kind);
});

async function receiptOf(name: string, content: string) {
  const path = `${owner.id}/mail/${name}`;
  const client = await backend.clientFor('owner');
  const { error } = await client.storage.from('expense-receipts').upload(path, content);
  expect(error).toBeNull();
  return path;
}

test('opens a text up to its limit, an image by its link, and a PDF in another app', async () => {
  const page = `<b>${'é'.repeat(80_000)}`;
  expect(await openReceipt(await receiptOf('1.html', page))).toEqual({
    kind: 'text',
    text: page.slice(0, 60_000),
  });
  const image = await openReceipt(await receiptOf('2.png', 'image'));
  expect(image?.kind === 'image' && (await (await fetch(image.link)).text())).toBe('image');

  expect(await openReceipt(await receiptOf('3.pdf', 'pages'))).toEqual({ kind: 'shared' });
  const [path, options] = vi.mocked(shareFile).mock.lastCall!;
  expect(await files.read(path)).toBe('pages');
  expect(options).toMatchObject({ title: '3.pdf', mimeType: 'application/pdf' });
});

test('a receipt without its file, or that can’t be fetched, doesn’t open', async () => {
  const path = await receiptOf('4.txt', 'Total 22.00');
  backend.faults.next({ method: 'GET', path: /4\.txt/ }, { status: 500 });
  expect(await openReceipt(path)).toBeNull();
  await deleteReceiptPhoto(path);
  expect(await getReceiptSignedUrl(path)).toBeNull();
  expect(await openReceipt(path)).toBeNull();
});
