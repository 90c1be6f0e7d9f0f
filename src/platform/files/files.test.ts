import 'fake-indexeddb/auto';
import { expect, test } from 'vitest';
import { files } from '.';

test('keeps files in folders', async () => {
  await files.write('documents/logs/a.txt', 'a longer first text');
  await files.write('documents/logs/a.txt', 'é!');
  await files.write('documents/logs/old/b.txt', 'b');
  await files.write('documents/logs.txt', 'c');
  await files.write('cache/logs/d.txt', 'd');

  expect(await files.list('documents/logs')).toEqual(['a.txt']);
  expect(await files.list('documents/none')).toEqual([]);
  expect(await files.read('documents/logs/a.txt')).toBe('é!');
  expect(await files.size('documents/logs/a.txt')).toBe(3);

  await files.remove('documents/logs/a.txt');
  await files.remove('documents/logs/a.txt');
  expect(await files.size('documents/logs/a.txt')).toBe(0);
  await expect(files.read('documents/logs/a.txt')).rejects.toThrow('documents/logs/a.txt');
});
