import 'fake-indexeddb/auto';
import { expect, test } from 'vitest';
import { storage } from '@/platform/storage';
import { keepRoads, readKeptRoads } from './keptRoads';

test('the phone keeps the roads of the last eight runs', async () => {
  const roads = [[{ lat: 1, lng: 1 }]];
  const names = 'a b c d a e f g h i'.split(' ');
  await Promise.all(names.map((name) => keepRoads(name, roads, () => true)));
  await keepRoads('unwanted', roads, () => false);
  await keepRoads('too long', [['x'.repeat(600_000)]], () => true);
  const kept = (await storage.keys()).map((key) => key.split('.').at(-1));
  expect(kept.join(' ')).toBe('a c d e f g h i index');
  expect(await readKeptRoads('i', Date.now() - 60_000)).toEqual(roads);
  expect(await readKeptRoads('i', Date.now())).toBeNull();
});
