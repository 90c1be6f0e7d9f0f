import 'fake-indexeddb/auto';
import { set } from 'idb-keyval';
import { expect, test, vi } from 'vitest';
import { files } from '.';
import { blobs } from './blobs';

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

test('photos that an older version stored as Blobs are still there to be sent', async () => {
  await set('documents/queue/old.jpg', new Blob(['photo']), blobs);
  expect(await files.size('documents/queue/old.jpg')).toBe(5);
  expect(await files.sizeAt(await files.addressOf('documents/queue/old.jpg'))).toBe(5);
});

test("keeps files in Safari's private windows too, which refuse to store a Blob", async () => {
  const put: IDBObjectStore['put'] = Reflect.get(IDBObjectStore.prototype, 'put');
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, value, key) {
    if (value instanceof Blob) throw new DOMException('Error preparing Blob/File data', 'UnknownError');
    return put.call(this, value, key);
  });
  await files.write('cache/report.csv', 'Income,10');
  expect(await files.read('cache/report.csv')).toBe('Income,10');
  await files.copy(URL.createObjectURL(new Blob(['photo'])), 'documents/photo.jpg');
  expect(await files.size('documents/photo.jpg')).toBe(5);
});
