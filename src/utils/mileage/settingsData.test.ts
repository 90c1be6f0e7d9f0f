import 'fake-indexeddb/auto';
import { expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { mileageLog } from '../../../tests/support/mileageLog.ts';
import { people } from '../../../tests/support/people.ts';
import { aTrip } from '../../../tests/support/records.ts';
import { loadMileageContext } from './context';
import { ensureMileageStarted, saveHomeOffice } from './settingsData';

const backend = freshBackend();
const log = mileageLog(backend);
const { owner } = people;

test('the log begins once, whichever device is first, and keeps the answer about home', async () => {
  const ctx = await loadMileageContext();
  expect(await ensureMileageStarted(ctx)).toBe(ctx.settings);

  await log.sql('truncate mileage_settings');
  const unstarted = await loadMileageContext();
  // Another device has only saved whether home is a place of business.
  expect(await saveHomeOffice(unstarted, true, true)).toMatchObject({
    home_office: true,
    answered_by: owner.id,
    started_on: null,
  });
  const started = { home_office: true, started_on: '2025-01-07' };
  expect(await ensureMileageStarted(unstarted)).toMatchObject(started);
  await log.sql(`update mileage_settings set started_on = '2025-01-03'`);
  expect(await ensureMileageStarted(unstarted)).toMatchObject({ ...started, started_on: '2025-01-03' });
  await log.signIn('crew');
  expect(await ensureMileageStarted(await loadMileageContext())).toBeNull();
});

test('the first answer about home holds for last tax year’s drives too, and its correction, but no later change', async () => {
  const drive = { source: 'auto', from_kind: 'start', classification: 'commuting' } as const;
  await backend.insert('mileage_trips', [aTrip({ ...drive, trip_date: '2024-06-28' })]);
  const classAfter = async (isBusiness: boolean) => {
    await saveHomeOffice(await loadMileageContext(), isBusiness, true);
    return (await log.trips())[0]!.classification;
  };
  expect([await classAfter(true), await classAfter(false)]).toEqual(['business', 'commuting']);
  await log.sql(`update mileage_settings set answered_at = answered_at - interval '1 day'`);
  expect(await classAfter(true)).toBe('commuting');
});
