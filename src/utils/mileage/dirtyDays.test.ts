import 'fake-indexeddb/auto';
import { beforeEach, expect, test } from 'vitest';
import { setCachedCountry, setCachedUserId } from '@/core/identity';
import { storage } from '@/platform/storage';
import { setClock } from '../../../tests/support/clock';
import { markMileageDaysDirty, markMileageTodayDirty } from './dirtyDays';

const KEY = 'MILEAGE_BACKGROUND_V1:ann:ann';
const record = async () => JSON.parse((await storage.get(KEY)) ?? 'null');

beforeEach(async () => {
  await storage.remove(...(await storage.keys()));
  setCachedUserId('ann');
  setCachedCountry('AU');
});

test('a mark rises with each change of a day, and goes after 14 days', async () => {
  setClock('2025-03-14T12:00[UTC]');
  await markMileageDaysDirty(['2025-03-14', '2025-03-14', '2025-02-30', '2025-02-28', '2025-03-01']);
  await markMileageDaysDirty(['2025-03-14']);
  expect(await record()).toMatchObject({ revision: 3, days: { '2025-03-01': 2, '2025-03-14': 3 } });
  setClock('2025-03-15T12:00[UTC]');
  await markMileageDaysDirty(['2025-03-15']);
  expect((await record()).days).toEqual({ '2025-03-14': 3, '2025-03-15': 4 });
});

test('a job’s timer marks the business’s day, but only while drives are recorded', async () => {
  setClock('2025-03-14T15:00[UTC]');
  await markMileageTodayDirty();
  expect(await record()).toBeNull();
  await storage.set('MILEAGE_RECORDER_ON', '1');
  await markMileageTodayDirty();
  expect((await record()).days).toEqual({ '2025-03-15': 1 });
});
