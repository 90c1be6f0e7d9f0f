/*
 * Checks `saveEdit` and `changesOf` against a test backend, with a mock in place of the dialog
 * that asks the user to choose between versions. Each test stores a row and keeps the object it
 * came from as `loaded`, so repeated saves act like forms that were opened before the others
 * saved. The results are then compared with the stored row and with the questions asked. The
 * IndexedDB import comes first because it installs globals that must exist before later imports
 * are evaluated.
 */
import 'fake-indexeddb/auto';
import { randomUUID } from 'node:crypto';
import { beforeEach, expect, test, vi } from 'vitest';
import { signInApp } from '../../tests/support/app.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { allowHoursOfAnyDay } from '../../tests/support/hoursOfAnyDay.ts';
import { people } from '../../tests/support/people.ts';
import { aClient, anExpense } from '../../tests/support/records.ts';
import type { Update } from './database';
import { __registerDialogHost, type DialogHost } from './dialogs';
import { changesOf, saveEdit, type ColumnGroup } from './edits';
import { dataOf } from './net';

const backend = freshBackend();
allowHoursOfAnyDay(backend);
const { crew, owner } = people;
/**
 * Receives what `chooseDialog` asks. A number is the index of the chosen item; any other answer
 * counts as going back.
 */
const ask = vi.fn<DialogHost>();

beforeEach(async () => {
  backend.faults.reset();
  // Also drops the answer set by an earlier test. Until a test sets one, the mock returns
  // undefined, which `saveEdit` treats as going back to the form.
  ask.mockReset();
  __registerDialogHost(ask);
  // Needed before each test, since the last one signs in as crew.
  await signInApp(backend, 'owner');
});

const PRICE: ColumnGroup<'expenses'> = {
  columns: ['amount', 'gst_amount'],
  // Its result appears in the labels of the choice, such as "880 with null".
  show: ({ amount, gst_amount }) => `${amount} with ${gst_amount}`,
};

async function anOpenExpense() {
  const expense = anExpense({ amount: 880, gst_amount: 80, receipt_url: null });
  await backend.insert('expenses', [expense]);
  const read = async () => {
    // Plain SQL bypasses the app's client and returns these amounts as text, hence '88.00' in the
    // expectations but 88 in the labels.
    const { rows } = await backend.regions.AU.db.query('select * from expenses where id = $1', [expense.id]);
    return rows[0];
  };
  // `loaded` stays the same object even after a save. Its values grow stale as on a second phone,
  // and `saveEdit` finds a save without an answer again by this very object.
  const change = (changes: Update<'expenses'>) =>
    saveEdit('expenses', { id: expense.id }, { loaded: expense, changes, together: [PRICE] });
  return { read, change };
}

test('two phones change one row, and each keeps what it did not change', async () => {
  const { read, change } = await anOpenExpense();
  await change({ amount: 88, gst_amount: 8, receipt_url: 'receipt.jpg' });
  // The description belongs to no group, so the write checks no old values and the stale price of
  // 880 doesn't matter.
  await change({ description: 'Blades' });
  expect(await read()).toMatchObject({ amount: '88.00', description: 'Blades', receipt_url: 'receipt.jpg' });
  expect(ask).not.toHaveBeenCalled();
});

test.each([
  ['mine', 0, { amount: '880.00', gst_amount: null, description: 'Blades' }],
  ['the stored one', 1, { amount: '88.00', gst_amount: '8.00', description: 'Blades' }],
  ['neither', null, { amount: '88.00', gst_amount: '8.00', description: 'Mower fuel' }],
])('of two versions of what belongs together the user takes %s', async (_case, choice, expected) => {
  const { read, change } = await anOpenExpense();
  await change({ amount: 88, gst_amount: 8 });
  ask.mockResolvedValue(choice);
  // The write expects 880 and 80, but 88 and 8 are stored, so the user is asked. "Mine" puts back
  // the whole group, including the untouched 880. Keeping the stored price still saves the
  // description.
  const saved = await change({ gst_amount: null, description: 'Blades' });
  expect(await read()).toMatchObject(expected);
  expect(!!saved).toBe(choice !== null);
  expect(ask.mock.calls).toMatchObject([
    [{ items: [{ label: 'Save mine: 880 with null' }, { label: 'Keep what is saved: 88 with 8' }] }],
  ]);
});

test.each([
  ['the same', { amount: 88, description: 'Blades' }, { amount: '88.00', description: 'Blades' }],
  ['something else', { amount: 808 }, { amount: '808.00', description: 'Mower fuel' }],
  ['nothing any more', {}, { amount: '880.00', description: 'Mower fuel' }],
])(
  'a save whose answer was lost is nobody else’s change when the user then changes %s',
  async (_case, changes, expected) => {
    const { read, change } = await anOpenExpense();
    backend.faults.next({ method: 'PATCH' }, 'lost-answer');
    await expect(change({ amount: 88, description: 'Blades' })).rejects.toThrow();
    // Columns of the lost save are sent again, with the loaded value where the user has undone the
    // change. With no changes left, that is 880 and "Mower fuel". The stored 88 is recognised as
    // the user's own, so no question follows.
    await change(changes);
    expect(await read()).toMatchObject(expected);
    expect(ask).not.toHaveBeenCalled();
  },
);

test('JSON is compared by value, and a new version of the row alone is no conflict', async () => {
  const phones = [{ label: null, phone: '0400 000 001', is_default: true }];
  const client = aClient({ phones });
  await backend.insert('clients', [client]);
  const together: ColumnGroup<'clients'>[] = [
    { columns: ['phones', 'phone'], show: ({ phone }) => `${phone}` },
  ];
  const change = (changes: Update<'clients'>) =>
    saveEdit('clients', { id: client.id }, { loaded: client, changes, together });

  await change({ notes: 'Dog' });
  const reordered = { phones: [{ is_default: true, phone: '0400 000 001', label: null }], phone: '1' };
  const changes = changesOf(reordered, client);
  // The phones differ only in the order of their keys, so just `phone` counts as changed.
  expect(changes).toEqual({ phone: '1' });
  // Saving the notes gave the row a new version, so the first write finds nothing. The phone
  // columns are still as loaded, so the save is repeated without a question.
  expect(await change(changes)).toMatchObject({ phones, phone: '1', notes: 'Dog' });
  expect(ask).not.toHaveBeenCalled();
  // The form still holds the phone from before '1' was saved, so this is a real conflict.
  await change({ phone: '2' });
  expect(ask).toHaveBeenCalledOnce();
});

test('a row that is gone, or may only be read, is not said to be saved', async () => {
  const client = await backend.clientFor('crew');
  const day = { business_id: owner.id, user_id: crew.id, scheduled_date: '2025-01-06' };
  const times = { clock_in: '2025-01-06T07:00:00+00:00', clock_out: null };
  const shift = await dataOf(
    client
      .from('time_entries')
      .insert({ ...day, ...times })
      .select()
      .single(),
  );
  await signInApp(backend, 'crew');
  const TIMES: ColumnGroup<'time_entries'> = { columns: ['clock_in', 'clock_out'], show: () => '' };
  // First the stored shift, which crew can read but not change, then an id that no row has.
  for (const loaded of [shift, { ...shift, id: randomUUID() }]) {
    const edit = { loaded, changes: { clock_out: times.clock_in }, together: [TIMES] };
    // For the readable shift, `saveEditBy` must notice that the expected values are all there.
    // Otherwise it would repeat the same write for ever.
    await expect(saveEdit('time_entries', { id: loaded.id }, edit)).rejects.toMatchObject({
      code: 'PGRST116',
    });
  }
  expect(ask).not.toHaveBeenCalled();
});
