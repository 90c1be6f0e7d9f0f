import 'fake-indexeddb/auto';
import { expect, test, vi } from 'vitest';
import { files } from '@/platform/files';
import { shareCsv } from './shareCsv';

vi.mock('@/platform/share', () => ({ shareFile: async () => 'shared' }));

test('a spreadsheet is told that the file is UTF-8', async () => {
  await shareCsv('trips.csv', 'José,72.5¢');
  const bytes = await files.bytesAt(await files.addressOf('documents/trips.csv'));
  expect(Buffer.from(bytes).toString()).toBe('\uFEFFJosé,72.5¢');
});
