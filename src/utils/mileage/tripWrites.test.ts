import 'fake-indexeddb/auto';
import { randomUUID } from 'node:crypto';
import { describe, expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { mileageLog } from '../../../tests/support/mileageLog.ts';
import { people } from '../../../tests/support/people.ts';
import { aTrip } from '../../../tests/support/records.ts';
import { loadMileageContext } from './context';
import type { MileageTrip, TripDraft } from './records';
import {
  addManualTrip,
  approveTrip,
  canDeleteTrip,
  deleteTrip,
  editTrip,
  validTripDraft,
} from './tripWrites';

const backend = freshBackend();
const log = mileageLog(backend);
const { owner, crew, stranger } = people;
const day = '2025-01-06';
const today = '2025-01-07';

const add = async (...trips: Partial<MileageTrip>[]) => {
  const rows = trips.map(aTrip);
  await backend.insert('mileage_trips', rows);
  return log.trips();
};

const form = (fields: Partial<TripDraft> = {}): TripDraft => ({
  id: randomUUID(),
  date: day,
  fromLabel: 'Home ',
  toLabel: ' Tool Shed',
  purpose: 'Fuel',
  miles: 7.777,
  classification: 'business',
  vehicleId: null,
  fromPoint: null,
  toPoint: { lat: -27, lng: 153 },
  ...fields,
});

describe('adding a trip', () => {
  test('one whose answer got lost counts once, as it was saved last', async () => {
    const ctx = await loadMileageContext();
    const draft = form();
    backend.faults.next({ method: 'POST', path: '/rest/v1/mileage_trips' }, 'lost-answer');
    await expect(addManualTrip(ctx, draft)).rejects.toThrow();
    await addManualTrip(ctx, { ...draft, miles: 8 });
    expect(await log.trips()).toMatchObject([
      {
        id: draft.id,
        from_label: 'Home',
        to_label: 'Tool Shed',
        miles_counted: 8,
        driver_id: owner.id,
        from_lat: null,
        to_lat: -27,
        source: 'manual',
        edited: false,
        edit_history: null,
      },
    ]);
  });

  test('its id changes no automatic trip, and none of another business', async () => {
    const trips = await add({}, { user_id: stranger.id, source: 'manual' });
    const ctx = await loadMileageContext();
    for (const { id } of trips) await expect(addManualTrip(ctx, form({ id }))).rejects.toThrow();
    expect(await log.trips()).toEqual(trips);
  });

  test('an automatic trip of that day is not added again', async () => {
    await add({ from_label: 'home', to_label: 'Tool  shed' });
    const ctx = await loadMileageContext();
    await expect(addManualTrip(ctx, form())).rejects.toThrow('mileage_duplicate_leg');
    await addManualTrip(ctx, form({ fromLabel: 'Tool Shed', toLabel: 'Home' }));
    await addManualTrip(ctx, form({ date: today }));
    expect(await log.trips()).toHaveLength(3);
    // Nor can a stored trip be changed into the same drive.
    const [onOtherDay] = await log.trips(`trip_date = '${today}'`);
    await expect(editTrip(ctx, onOtherDay!, form(), String)).rejects.toThrow('mileage_duplicate_leg');
  });

  test('a crew member may have driven the same way', async () => {
    await add({ from_label: 'Home', to_label: 'Tool Shed', driver_id: crew.id });
    await addManualTrip(await loadMileageContext(), form());
    expect(await log.trips()).toHaveLength(2);
  });

  test.each<[string, Partial<TripDraft>, boolean]>([
    ['a whole one', {}, true],
    ['2,000 miles', { miles: 2000 }, true],
    ['more', { miles: 2000.01 }, false],
    ['no distance', { miles: 0 }, false],
    ['what is no number', { miles: NaN }, false],
    ['no purpose', { purpose: ' ' }, false],
    ['no such day', { date: '2025-02-30' }, false],
  ])('%s', (_case, fields, isValid) => {
    expect(validTripDraft(form(fields))).toBe(isValid);
  });
});

describe('changing a trip', () => {
  const edited = async (trip: Partial<MileageTrip>, fields: Partial<TripDraft> = {}) => {
    const [stored] = await add({ from_lat: 1, from_lng: 1, to_lat: 2, to_lng: 2, ...trip });
    const { from_label: fromLabel, to_label: toLabel, purpose } = stored!;
    const draft = { date: today, fromLabel, toLabel, purpose, miles: 10, toPoint: null, ...fields };
    await editTrip(await loadMileageContext(), stored!, form(draft), String);
    return (await log.trips())[0];
  };
  const now = '2025-01-07T02:00:00+00:00';

  test.each<[string, Partial<MileageTrip>, Partial<TripDraft>, Partial<MileageTrip>]>([
    [
      'an automatic one keeps its day, and its distance where it was right',
      { miles_counted: 10 },
      { purpose: 'Hedges', startedAt: now },
      {
        trip_date: day,
        method: 'lookup',
        purpose: 'Hedges',
        started_at: null,
        from_lat: 1,
        confirmed_at: null,
      },
    ],
    ['another distance was entered', {}, { miles: 10.5 }, { method: 'manual', miles_counted: 10.5 }],
    [
      'one that waited for a look has had it',
      { missed_fence: true },
      {},
      { confirmed_at: now, kept_at: null },
    ],
    ['a stale one is kept', { stale: true }, {}, { stale: false, kept_at: now, confirmed_at: null }],
    [
      'a place that was typed anew lies nowhere',
      {},
      { fromLabel: 'Depot', toLabel: 'Shop', toPoint: { lat: 3, lng: 4 } },
      { from_label: 'Depot', from_lat: null, from_lng: null, to_lat: 3, to_lng: 4 },
    ],
    [
      'one added by hand moves',
      { source: 'manual' },
      { startedAt: now },
      { trip_date: today, started_at: now },
    ],
  ])('%s', async (_case, trip, fields, expected) => {
    expect(await edited(trip, fields)).toMatchObject({ ...expected, edited: true });
  });

  test('one that is gone is not said to be saved, approved or deleted', async () => {
    const ctx = await loadMileageContext();
    const [gone, foreign] = [aTrip(), aTrip({ user_id: stranger.id })];
    const [stored] = await add(foreign);
    for (const trip of [gone, foreign]) {
      await expect(editTrip(ctx, trip, form(), String)).rejects.toThrow();
      await expect(approveTrip(ctx, trip)).rejects.toThrow();
    }
    expect(await log.trips()).toEqual([stored]);
  });

  test('two members approve it, and the first one stays on record', async () => {
    const [trip] = await add({});
    await approveTrip(await loadMileageContext(), trip!);
    await log.signIn('office');
    await approveTrip(await loadMileageContext(), trip!);
    expect(await log.trips()).toMatchObject([{ confirmed_at: now, confirmed_by: owner.id }]);
    const ctx = await loadMileageContext();
    for (const fields of [{ classification: 'commuting' }, { stale: true }, { miles_counted: null }] as const)
      await expect(approveTrip(ctx, { ...trip!, ...fields })).rejects.toThrow('mileage_invalid');
  });

  test('one added by hand can be deleted until somebody has vouched for it', async () => {
    const [trip] = await add({ source: 'manual' });
    const ctx = await loadMileageContext();
    await approveTrip(ctx, trip!);
    await expect(deleteTrip(ctx, trip!)).rejects.toThrow('mileage_trip_kept');
    const [approved] = await log.trips();
    expect(canDeleteTrip(approved!)).toBe(false);

    await log.sql('delete from mileage_trips');
    const [other] = await add({ source: 'manual' });
    await deleteTrip(ctx, other!);
    await deleteTrip(ctx, other!); // its answer had got lost
    expect(await log.trips()).toEqual([]);
  });

  test('an automatic one can be deleted once its day no longer has it, also after it was kept', async () => {
    const ctx = await loadMileageContext();
    const vouched = { confirmed_at: now, edited: true };
    const [planned, ...outdated] = await add(
      vouched,
      { ...vouched, stale: true },
      { ...vouched, kept_at: now },
    );
    expect(canDeleteTrip(planned!)).toBe(false);
    for (const trip of outdated) await deleteTrip(ctx, trip);
    expect(await log.trips()).toEqual([planned]);
  });

  test('crew write nothing', async () => {
    const [trip] = await add({ driver_id: crew.id, source: 'manual' });
    await log.signIn('crew');
    const ctx = await loadMileageContext();
    const writes = [
      addManualTrip(ctx, form()),
      editTrip(ctx, trip!, form(), String),
      approveTrip(ctx, trip!),
      deleteTrip(ctx, trip!),
    ];
    for (const result of await Promise.allSettled(writes))
      expect(result).toMatchObject({ reason: new Error('mileage_invalid') });
    expect(log.tripWrites()).toBe(0);
  });
});
