/*
 * Drives the vehicles sheet through its buttons and fields against a test backend, then checks
 * both the screen and the rows of the `vehicles` table. `Host` plays the screen around the sheet:
 * it loads a new context after each change, without which the list would keep showing the old
 * vehicles. Each test starts with an empty table, the admin role and a dialog that is answered
 * with yes.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { useState } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { __registerDialogHost, type DialogHost } from '@/core/dialogs';
import { setCachedRole } from '@/core/identity';
import { loadMileageContext } from '@/utils/mileage/context';
import type { MileageContext } from '@/utils/mileage/records';
import { freshBackend } from '../../tests/support/backend';
import { freshPhone } from '../../tests/support/freshPhone';
import { people } from '../../tests/support/people';
import '../../tests/support/screens';
import { findAndPress, press } from '../../tests/support/taps';
import { VehiclesSheet } from './VehiclesSheet';

const backend = freshBackend();
freshPhone(backend);

/**
 * Reads the table directly, archived rows included, in the order they were added.
 */
const vehicles = async () =>
  (
    await backend.regions.AU.db.query(
      'select name, plate, ownership, is_default, archived from vehicles order by created_at',
    )
  ).rows;
/**
 * Matches the request that adds a vehicle, both to make it fail and to count how often it was
 * sent.
 */
const adding = { method: 'POST', path: '/rest/v1/vehicles' };

const onChanged = vi.fn();
/**
 * Takes the place of the confirm dialog. What it resolves to is the user's answer.
 */
const dialogs = vi.fn<DialogHost>();

/** Loads the context anew after each change, as the mileage screen does. */
function Host({ first }: { first: MileageContext }) {
  const [ctx, setCtx] = useState(first);
  const reload = () => {
    onChanged();
    void loadMileageContext().then(setCtx);
  };
  return <VehiclesSheet visible ctx={ctx} onClose={() => {}} onChanged={reload} />;
}

async function open() {
  render(<Host first={await loadMileageContext()} />);
}

const type = (label: string | RegExp, text: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value: text } });

beforeEach(async () => {
  await backend.regions.AU.db.query('delete from vehicles');
  setCachedRole('admin');
  onChanged.mockClear();
  // `mockReset` also drops one-time answers that an earlier test left over, then yes becomes the
  // default again.
  dialogs.mockReset().mockResolvedValue(true);
  __registerDialogHost(dialogs);
});
afterEach(cleanup);

test('the first vehicle is the default, and the next one after that was removed', async () => {
  await open();
  screen.getByText(/^No vehicles yet/);
  press('Add a vehicle');
  type(/^Name/, 'Ute');
  type(/^Plate/, '123 ABC');
  press('Save');
  const ute = await screen.findByText('123 ABC · Business vehicle');
  screen.getByText('Default');

  fireEvent.click(ute);
  // The vehicle is the default already, so the form doesn't offer it.
  expect(screen.queryByRole('button', { name: 'Make default' })).toBeNull();
  // Declines just the first removal. The second press works only if the form is still open after
  // that no.
  dialogs.mockResolvedValueOnce(false);
  press('Remove vehicle');
  // Waits until the first dialog was asked, so that the next press meets the default answer, yes.
  await waitFor(() => expect(dialogs).toHaveBeenCalledOnce());
  press('Remove vehicle');
  await screen.findByText(/^No vehicles yet/);

  press('Add a vehicle');
  type(/^Name/, "Kit's car");
  press('A car that belongs to a crew member');
  press('Save');
  await screen.findByText('Default');
  // Removing archives the row and takes the default away from it, so the next vehicle added
  // becomes the default. A plate left empty is stored as null.
  expect(await vehicles()).toEqual([
    { name: 'Ute', plate: '123 ABC', ownership: 'business', is_default: false, archived: true },
    { name: "Kit's car", plate: null, ownership: 'crew_own', is_default: true, archived: false },
  ]);
  // One no and one yes. Saving asks nothing.
  expect(dialogs).toHaveBeenCalledTimes(2);
});

/**
 * The row reaches the table but its answer doesn't reach the form, which therefore reports a
 * failure.
 */
async function addWithoutAnswer() {
  await open();
  press('Add a vehicle');
  type(/^Name/, 'Ute');
  backend.faults.next(adding, 'lost-answer');
  press('Save');
  await screen.findByText(/^Could not save/);
}

test('saving again after a lost answer adds no second vehicle', async () => {
  await addWithoutAnswer();
  // A failed save alone doesn't reload the context. That waits for a successful save or the way
  // back.
  expect(onChanged).not.toHaveBeenCalled();
  type(/^Name/, 'White ute');
  await findAndPress('Save');
  await waitFor(() => expect(onChanged).toHaveBeenCalledOnce());
  // One row with the second name shows that the retry used the same id and changed the row of the
  // first try.
  expect((await vehicles()).map(({ name }) => name)).toEqual(['White ute']);
});

test('a vehicle whose saving was never confirmed is listed after the way back', async () => {
  await addWithoutAnswer();
  // The form hands on that something may have changed, and the reload it causes brings the Ute
  // into the list.
  press('Back');
  await screen.findByRole('button', { name: /^Ute/ });
});

test('a new name leaves a plate that another phone has given', async () => {
  await backend.insert('vehicles', [{ user_id: people.owner.id, name: 'Ute' }]);
  await open();
  press(/^Ute/);
  // Changes the row while the form is open, so its draft still has an empty plate. Saving must not
  // write that old value over the new one.
  await backend.regions.AU.db.query("update vehicles set plate = '123 ABC'");
  type(/^Name/, 'White ute');
  press('Save');
  await screen.findByText('123 ABC · Business vehicle');
  expect(await vehicles()).toMatchObject([{ name: 'White ute', plate: '123 ABC' }]);
});

test('what can’t be right is not sent', async () => {
  await open();
  press('Add a vehicle');
  type(/^Name/, 'Ute');
  // Has the right shape but is no day of the calendar, so checking the pattern alone would let it
  // through.
  type(/^First used/, '2026-02-30');
  press('Save');
  await screen.findByText('Give the vehicle a name. Dates are YYYY-MM-DD.');
  expect(backend.faults.requests(adding)).toEqual([]);
});
