import 'fake-indexeddb/auto';
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { mileageLog, ute } from '../../../tests/support/mileageLog.ts';
import { people } from '../../../tests/support/people.ts';
import { loadMileageContext } from './context';
import { addOdometerReading, loadOdometer, validOdometerDraft } from './odometerData';
import type { OdometerDraft, VehicleDraft } from './records';
import {
  archiveVehicle,
  loadAllVehicles,
  saveVehicle,
  setDefaultVehicle,
  validVehicleDraft,
} from './vehicleData';

const backend = freshBackend();
const log = mileageLog(backend);
const { owner, stranger } = people;

const van = (fields: Partial<VehicleDraft> = {}): VehicleDraft => ({
  id: randomUUID(),
  name: ' Van ',
  plate: ' ',
  placedInService: '',
  ownership: 'business',
  ...fields,
});
const reading = (fields: Partial<OdometerDraft> = {}): OdometerDraft => ({
  id: randomUUID(),
  vehicleId: ute,
  date: '2024-07-01',
  reading: 12.36,
  kind: 'year_start',
  photoPath: null,
  ...fields,
});

/** The vehicles' names, with a star for the default */
async function fleet() {
  const vehicles = await loadAllVehicles(await loadMileageContext());
  return vehicles.map(
    ({ name, is_default, archived }) => `${name}${is_default ? '*' : ''}${archived ? ' (removed)' : ''}`,
  );
}

test('the default vehicle is the first, then the chosen one, and after its removal the next that is added', async () => {
  await saveVehicle(await loadMileageContext(), van());
  expect(await fleet()).toEqual(['Ute*', 'Van']);
  const ctx = await loadMileageContext();
  const added = ctx.vehicles[1]!;
  await setDefaultVehicle(ctx, added.id);
  await saveVehicle(ctx, van({ name: 'Big van', plate: '1AB 2CD' }), added);
  expect(await fleet()).toEqual(['Ute', 'Big van*']);
  await archiveVehicle(ctx, added.id);
  expect(await fleet()).toEqual(['Ute', 'Big van (removed)']);

  const form = van({ name: 'Truck' });
  backend.faults.next({ method: 'POST', path: '/rest/v1/vehicles' }, 'lost-answer');
  await expect(saveVehicle(await loadMileageContext(), form)).rejects.toThrow();
  await saveVehicle(ctx, { ...form, name: 'Red truck' });
  expect(await fleet()).toEqual(['Ute', 'Big van (removed)', 'Red truck*']);
});

test('a reading whose answer got lost is on record once', async () => {
  const ctx = await loadMileageContext();
  const form = reading();
  backend.faults.next({ method: 'POST', path: '/rest/v1/vehicle_odometer_readings' }, 'lost-answer');
  await expect(addOdometerReading(ctx, form)).rejects.toThrow();
  await addOdometerReading(ctx, { ...form, photoPath: 'ute.jpg' });
  await addOdometerReading(ctx, reading({ date: '2024-06-30' }));
  expect(await loadOdometer(ctx, 2024)).toMatchObject([
    { id: form.id, reading: 12.4, photo_path: 'ute.jpg', created_by: owner.id },
  ]);
});

test('no write reaches a vehicle or a reading of another business', async () => {
  const [car, entry] = [randomUUID(), randomUUID()];
  await backend.insert('vehicles', [{ id: car, user_id: stranger.id, name: 'Car' }]);
  const day = { reading_date: '2024-07-01', reading: 1, kind: 'year_start' };
  await backend.insert('vehicle_odometer_readings', [
    { id: entry, user_id: stranger.id, vehicle_id: car, ...day },
  ]);
  const ctx = await loadMileageContext();
  const writes = [
    saveVehicle(ctx, van({ id: car })),
    setDefaultVehicle(ctx, car),
    archiveVehicle(ctx, car),
    addOdometerReading(ctx, reading({ id: entry })),
    addOdometerReading(ctx, reading({ vehicleId: car })),
  ];
  for (const { status } of await Promise.allSettled(writes)) expect(status).toBe('rejected');
  expect(await log.sql('select name, is_default, archived from vehicles where id = $1', car)).toEqual([
    { name: 'Car', is_default: false, archived: false },
  ]);
});

test.each<[string, Partial<VehicleDraft>, boolean]>([
  ['a name of 80 characters', { name: 'x'.repeat(80) }, true],
  ['a longer one', { name: 'x'.repeat(81) }, false],
  ['none', { name: ' ' }, false],
  ['a plate of 21 characters', { plate: 'x'.repeat(21) }, false],
  ['in service since no such day', { placedInService: '2025-1-05' }, false],
])('a vehicle with %s', (_case, fields, isValid) => {
  expect(validVehicleDraft(van(fields))).toBe(isValid);
});

test.each<[number, boolean]>([
  [0, true],
  [-1, false],
  [9_999_999.9, true],
  [10_000_000, false],
  [NaN, false],
])('an odometer reading of %d', (value, isValid) => {
  expect(validOdometerDraft(reading({ reading: value }))).toBe(isValid);
});
