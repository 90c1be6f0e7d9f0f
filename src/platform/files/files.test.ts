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

test('keeps what a picker gives, and hands it to the tools of the system', async () => {
  const picked = URL.createObjectURL(new Blob([new Uint8Array([255, 216, 0])]));
  expect(await files.startAt(picked, 2)).toEqual(new Uint8Array([255, 216]));
  await files.copy(picked, 'documents/kept/1.jpg');
  await files.removeCopyAt(picked);

  const address = await files.addressOf('documents/kept/1.jpg');
  expect(await files.sizeAt(address)).toBe(3);
  expect(await files.bytesAt(address)).toEqual(new Uint8Array([255, 216, 0]));
  expect(await files.sizeAt(picked)).toBeNull();
  await expect(files.copy(picked, 'documents/kept/2.jpg')).rejects.toThrow();
  expect(await files.list('documents/kept')).toEqual(['1.jpg']);
});
