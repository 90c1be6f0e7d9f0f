import 'fake-indexeddb/auto';
import { expect, test, vi } from 'vitest';
import { storage } from '.';

test('keeps texts of any length by key, until they are removed', async () => {
  const long = 'ß'.repeat(6_000_000);
  await Promise.all([storage.set('long', long), storage.set('empty', ''), storage.set('old', 'x')]);
  await storage.set('old', 'y');

  expect(await storage.get('long')).toHaveLength(long.length);
  expect(await storage.get('empty')).toBe('');
  expect(await storage.get('old')).toBe('y');
  expect(await storage.get('never')).toBeNull();

  await storage.remove('long', 'old', 'never');
  expect(await storage.keys()).toEqual(['empty']);
});

test('a browser that keeps nothing is no empty storage', async () => {
  vi.stubGlobal('indexedDB', undefined);
  vi.resetModules();
  const { storage: refused } = await import('.');
  await expect(refused.get('key')).rejects.toThrow();
  await expect(refused.set('key', 'text')).rejects.toThrow();
  vi.unstubAllGlobals();
});

test('each transaction ends at once, so a page that Safari froze can block none of the next one', async () => {
  const commit = vi.spyOn(IDBTransaction.prototype, 'commit');
  await storage.set('key', 'text');
  await storage.get('key');
  await storage.keys();
  await storage.remove('key');
  expect(commit).toHaveBeenCalledTimes(4);
});

test('storage outlives the end of Safari’s database process, after which only a new frame is connected', async () => {
  await storage.set('key', 'text');
  const frame = { contentWindow: { indexedDB } };
  const fail = (name: string) => () => {
    throw new DOMException('Connection to Indexed Database server lost', name);
  };
  vi.spyOn(IDBDatabase.prototype, 'transaction').mockImplementationOnce(fail('InvalidStateError'));
  vi.stubGlobal('indexedDB', { open: fail('UnknownError') });
  vi.stubGlobal('document', { createElement: () => frame, body: { append() {} } });
  expect(await storage.get('key')).toBe('text');
  vi.unstubAllGlobals();
});
