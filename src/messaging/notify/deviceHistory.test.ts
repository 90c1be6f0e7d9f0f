/*
 * Tests the lists of message records kept on the phone, against an IndexedDB in memory. Each test
 * gets a new business id, which is part of the storage key, so records of one test don't show up
 * in the next.
 */
import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { getCachedBusinessId, setCachedBusinessId } from '@/core/identity';
import { storage } from '@/platform/storage';
import { readQueuedEmails, readTextHandoffs, recordQueuedEmail, recordTextHandoff } from './deviceHistory';

beforeEach(() => setCachedBusinessId(crypto.randomUUID()));

test('records made at once are all kept, the last 100 of them, and a read waits for them', async () => {
  // Nothing is awaited here, so a write that ignored the one before it would lose records. With
  // 101 of them just "Text 1" must go, and the outer spaces must be trimmed.
  for (let number = 1; number <= 101; number += 1) void recordTextHandoff('ada', ` Text ${number} `);
  const records = await readTextHandoffs('ada');
  expect([records.length, records[0]?.body, records.at(-1)?.body]).toEqual([100, 'Text 2', 'Text 101']);
});

test('each list, client and business has its own records', async () => {
  await recordQueuedEmail('ada');
  expect(await readQueuedEmails('ada')).toEqual([{ at: expect.stringMatching(/Z$/) }]);
  expect([await readTextHandoffs('ada'), await readQueuedEmails('bea')]).toEqual([[], []]);
  setCachedBusinessId('next door');
  expect(await readQueuedEmails('ada')).toEqual([]);
});

test('damaged entries are dropped, long texts are cut, and a full phone fails no send', async () => {
  // Only the third entry survives, as its `at` is a string; its `body` isn't one and is dropped,
  // as is the extra field.
  const stored = [{ at: 7 }, null, { at: 'then', body: 3, more: true }];
  await storage.set(`tavrel.textHandoffs:${getCachedBusinessId()}:ada`, JSON.stringify(stored));
  await recordTextHandoff('ada', 'a'.repeat(1500));
  // Just the next write fails. The record "Lost" is missing afterwards, but awaiting it must not
  // throw.
  vi.spyOn(storage, 'set').mockRejectedValueOnce(new Error('Full'));
  await recordTextHandoff('ada', 'Lost');
  expect(await readTextHandoffs('ada')).toEqual([
    { at: 'then' },
    { at: expect.any(String), body: 'a'.repeat(1000) },
  ]);
});
