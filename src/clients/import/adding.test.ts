import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { t } from '@/i18n/messages';
import { pickDocument } from '@/platform/documents';
import { pictures } from '@/platform/pictures';
import { addFileSource, addPhotoSource, addTextSource } from './adding';
import type { ImportSource } from './limits';
import { createImportStore } from './store';
import type { SourceFormat } from '../../../supabase/functions/import-clients/wire';

vi.mock('@/platform/documents', () => ({ pickDocument: vi.fn() }));
vi.mock('@/platform/pictures', () => ({
  pictures: {
    camera: { askPermission: async () => ({ granted: false }) },
    gallery: { askPermission: async () => ({ granted: true }) },
    pickSeveral: vi.fn(),
    toJpeg: vi.fn(),
  },
}));

const store = createImportStore();

beforeEach(() => {
  store.reset();
  vi.mocked(pictures).toJpeg.mockImplementation(async (address) => address);
});

const addressOf = (content: string | Buffer) =>
  URL.createObjectURL(new Blob([new Uint8Array(Buffer.from(content))]));
const labels = () => store.get().sources.map(({ label }) => label);

const some = (count: number, format: SourceFormat, length = 1): ImportSource[] =>
  Array.from({ length: count }, (_, i) => ({ id: `${i}`, label: '', format, content: 'x'.repeat(length) }));

async function paste(pastedText: string) {
  store.set({ pastedText });
  await addTextSource(store);
}

async function pickFile(name: string, content: string | Buffer, more = {}) {
  vi.mocked(pickDocument).mockResolvedValue({ uri: addressOf(content), name, ...more });
  await addFileSource(store);
}

async function pickPhotos(...contents: string[]) {
  vi.mocked(pictures).pickSeveral.mockImplementation(async ({ limit }) =>
    contents.slice(0, limit).map(addressOf),
  );
  await addPhotoSource(store, 'gallery');
}

test.each([
  ['Ann, 1 Elm St\nBo, 2 Elm St\n\n', 'text', 'Pasted text (2 lines)'],
  ['Ann, 1 Elm St\nBo\nCy', 'csv', 'Pasted text (3 lines)'],
  ['Ann\nBo\nCy', 'text', 'Pasted text (3 lines)'],
])('pasted %j is %s', async (text, format, label) => {
  await paste(text);
  expect(store.get()).toMatchObject({ pastedText: '', sources: [{ format, label, content: text.trim() }] });
});

test.each([
  ['the 15th source', some(14, 'text'), null],
  ['the 16th', some(15, 'text'), 'importTooManySources'],
  ['text up to the limit', some(1, 'csv', 1_499_997), null],
  ['one character more', some(1, 'csv', 1_499_998), 'importTooMuchText'],
  ['the full weight, text counting three times', some(1, 'pdf', 14_999_991), null],
  ['more than that', some(1, 'pdf', 14_999_992), 'importTooBigForOne'],
] as const)('%s', async (_case, sources, refusal) => {
  store.set({ sources, message: 'An earlier one' });
  await paste('Ann');
  expect(store.get().message).toBe(refusal && t(`clients.${refusal}`));
  expect(store.get().pastedText).toBe(refusal ? 'Ann' : '');
  expect(labels()).toHaveLength(sources.length + (refusal ? 0 : 1));
});

const LIST =
  'Name,Address,Phone\r\nJosé Núñez,14 Wattle St,0412 555 310\r\nRenée Dupré,16 Wattle St,0412 555 311\r\n';
const WITH_SIGN = `${LIST}Pat O’Neil,18 Wattle Street Enmore NSW,0412 555 312\r\n`;
const utf16 = () => Buffer.from(`\uFEFF${WITH_SIGN}`, 'utf16le');

test.each([
  ['UTF-8', Buffer.from(WITH_SIGN)],
  ['UTF-16 with an odd last byte', Buffer.concat([utf16(), Buffer.of(65)])],
  ['big-endian UTF-16', utf16().swap16()],
  ['Windows-1252', Buffer.from(WITH_SIGN.replace('’', '\x92'), 'latin1')],
])('a file in %s keeps its accents', async (_encoding, bytes) => {
  await pickFile('list.txt', bytes);
  expect(store.get().sources).toMatchObject([{ format: 'csv', label: 'list.txt', content: WITH_SIGN }]);
});

test.each([
  ['Run.XLSX', LIST, {}, 'importSpreadsheetGuidance'],
  ['blank.csv', ' \r\n', {}, 'importEmptyFile'],
  ['run.zip', Buffer.from(`${'\xC3\0'.repeat(3)}${'a'.repeat(94)}`, 'latin1'), {}, 'importUnsupportedFile'],
  ['big.csv', LIST, { size: 5_000_001 }, 'importFileTooLarge'],
  ['long.csv', 'x'.repeat(1_500_001), {}, 'importTooMuchFile'],
  ['big.pdf', '%PDF', { size: 10_000_001 }, 'importPdfTooLarge'],
  ['gone.csv', '', { uri: 'blob:gone' }, 'importCouldNotReadFile'],
] as const)('%s is refused', async (name, content, more, key) => {
  await pickFile(name, content, more);
  expect(store.get()).toMatchObject({ sources: [], isAdding: false, message: t(`clients.${key}`, { name }) });
});

test('a PDF is known by its type too, and shares its limit with the photos', async () => {
  store.set({ sources: some(7, 'image') });
  await pickFile('', '%PDF', { mimeType: 'application/pdf' });
  await pickPhotos('a', 'b', 'c', 'd', 'e', 'f');
  expect(store.get().sources.slice(7)).toMatchObject([
    { label: 'file', format: 'pdf', content: 'data:application/pdf;base64,JVBERg==' },
    { label: 'Photo 9', format: 'image', content: 'data:image/jpeg;base64,YQ==' },
    { label: 'Photo 10' },
  ]);
  expect(store.get().message).toBeNull();

  await pickPhotos('g');
  expect(store.get().message).toBe('Up to 10 photos or PDFs in one import.');
});

test('photos that can’t be made smaller go as they are, until one is too large', async () => {
  vi.mocked(pictures).toJpeg.mockRejectedValue(new Error('Out of memory'));
  await pickPhotos('a', '', 'b', 'c'.repeat(10_500_000), 'd');
  expect(labels()).toEqual(['Photo 1', 'Photo 2']);
  expect(store.get().message).toBe(t('clients.importPhotoTooLarge'));
});

test('a refused camera is explained', async () => {
  await addPhotoSource(store, 'camera');
  expect(store.get().message).toBe('Camera access is required to take photos.');
});

test('a photo that is still being read when the sheet closes isn’t in the next import', async () => {
  vi.mocked(pictures).toJpeg.mockImplementation(async (address) => {
    store.reset();
    return address;
  });
  await pickPhotos('a');
  expect(labels()).toEqual([]);
});
