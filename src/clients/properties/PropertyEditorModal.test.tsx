/*
 * Drives the property editor through its rendered form and checks what reaches the test backend.
 * Most tests start with `editRental`, which stores a property and a visit at the old address and
 * opens the editor; `moveTo` then picks another address, and a save sends it. Faults are queued
 * before the request they are meant to disturb, and the recorded requests show whether something
 * was sent at all.
 */
import { act, screen, waitFor } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { __registerDialogHost, type DialogHost } from '@/core/dialogs';
import { freshBackend } from '../../../tests/support/backend.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { addRental, propertiesOf } from '../../../tests/support/properties.ts';
import { fill, openEditor } from '../../../tests/support/propertyEditor.tsx';
import { aJob } from '../../../tests/support/records.ts';
import { findAndPress } from '../../../tests/support/taps.ts';

const backend = freshBackend();
const phone = freshPhone(backend);

const OLD = '5 Oak Rd, Enmore';
const NEW = '6 Oak Rd, Enmore NSW 2042';
const RESTAMP = { method: 'PATCH', path: '/rest/v1/jobs' };
/**
 * Names no method, as the tests use it for new and for existing properties.
 */
const WRITE = { path: '/rest/v1/client_properties' };

/** Opens the editor on a property with a pending visit. */
async function editRental() {
  const property = await addRental(backend);
  const clientId = property.client_id;
  // The given fields win over the defaults, so `{ property_id: null }` makes a visit at the same
  // address that doesn't belong to the property. The latitude 1 is unlike every expected position,
  // so a visit that kept its old one is noticed.
  async function addVisit(fields: Parameters<typeof aJob>[0] = {}) {
    const job = aJob({
      client_id: clientId,
      property_id: property.id,
      location_address: OLD,
      lat: 1,
      ...fields,
    });
    await backend.insert('jobs', [job]);
    return job.id;
  }
  const visit = await addVisit();
  // Reads the backend anew at each call, and counts on the client having just this one property.
  const stored = async () => (await propertiesOf(backend, clientId))[0];
  return { ...openEditor({ clientId, property }), addVisit, visit, stored };
}

/**
 * The first press finds the address field whether it shows an address or is still empty. The
 * search takes the place of the card, so the return of the Save button proves that the search has
 * closed.
 */
async function moveTo(text = '6 oak', choice: string | RegExp = /6 Oak Rd/) {
  await findAndPress(/Oak Rd|Search address/);
  await fill('Enter address...', text);
  await findAndPress(choice);
  await screen.findByRole('button', { name: 'Save' });
}

const addressOf = async (jobId: string) => (await phone.read(jobId)).location_address;

test('a new property begins at the main address, keeps what is typed, and is made once despite a lost answer', async () => {
  const { client_id: clientId } = await addRental(backend);
  const editor = openEditor({
    clientId,
    initialAddress: { address_text: '12 Elm St', lat: -33.8, lng: 151.1 },
  });
  await fill('Property name', ' Shop ');
  // Drawing the editor again must not fill the fields afresh, or the typed name would be lost.
  editor.redraw();
  backend.faults.next(WRITE, 'lost-answer');
  await findAndPress('Save');
  await screen.findByRole('alert');
  // The list is reloaded, as the property may be saved despite the error.
  expect(editor.onSaved).toHaveBeenCalledOnce();
  // The first save did reach the backend. This one must recognise that, as the list below may hold
  // one Shop, not two.
  await editor.save();
  expect(editor.onSaved).toHaveBeenCalledBefore(editor.onClose);
  expect(await propertiesOf(backend, clientId)).toMatchObject([
    { label: 'Rental' },
    { label: 'Shop', address_text: '12 Elm St', lat: -33.8, lng: 151.1 },
  ]);
});

test('it asks for an address before it saves', async () => {
  openEditor({ clientId: 'any' });
  await findAndPress('Save');
  await screen.findByText('Search for the property address first.');
  await moveTo();
  expect(screen.queryByRole('alert')).toBeNull();
  // Neither the refused save nor the choice of an address sends a write.
  expect(backend.faults.requests(WRITE)).toEqual([]);
});

test('a new address goes to the open visits at the property alone', async () => {
  const { addVisit, visit, save, stored } = await editRental();
  const others = await Promise.all(
    [
      { status: 'washed_out' as const },
      { status: 'skipped' as const },
      { status: 'completed' as const },
      { archived: true },
      { property_id: null },
    ].map(addVisit),
  );
  await moveTo();
  await save();
  // Washed-out and skipped visits move along with the pending one. The completed visit, the
  // archived one and the one without a property keep the old address.
  expect(await Promise.all([visit, ...others].map(addressOf))).toEqual([NEW, NEW, NEW, OLD, OLD, OLD]);
  const position = { lat: -33.8971, lng: 151.1686 };
  expect(await phone.read(visit)).toMatchObject(position);
  expect(await stored()).toMatchObject({ address_text: NEW, ...position });
});

test('the visits get a new address also when the answer to its save was lost', async () => {
  const { visit, save } = await editRental();
  await moveTo();
  // The write takes effect but looks like a failure, and the visits must follow it all the same.
  backend.faults.next(WRITE, 'lost-answer');
  await save();
  expect(await addressOf(visit)).toBe(NEW);
});

test("a typed address takes the old position from the property's visits", async () => {
  const { visit, save } = await editRental();
  await moveTo('Lot 4', 'Use typed address');
  await save();
  // Typed text has no coordinates. If the old latitude stayed, the visit would show the new
  // address at the old place.
  expect(await phone.read(visit)).toMatchObject({ location_address: 'Lot 4', lat: null, lng: null });
});

test('a new label touches no visit, nor an address that a colleague has corrected', async () => {
  const { save, stored } = await editRental();
  const { id } = await stored();
  // Changes the row while the open editor still holds the old address. Sending that address along
  // with the label would undo the correction. The blank label is stored as null.
  await backend.regions.AU.db.query('update client_properties set address_text = $2 where id = $1', [
    id,
    NEW,
  ]);
  await fill('Property name', '  ');
  await save();
  expect(await stored()).toMatchObject({ label: null, address_text: NEW });
  expect(backend.faults.requests(RESTAMP)).toEqual([]);
});

test('a property that another phone has moved stays there when the user says so', async () => {
  const { visit, save, stored, onSaved } = await editRental();
  const { id } = await stored();
  await backend.regions.AU.db.query(
    `update client_properties set label = 'Shop', address_text = '7 Oak Rd' where id = $1`,
    [id],
  );
  // The first answer, null, dismisses the question: nothing is saved and the editor stays open.
  // The second, 1, is the index of the second item, which keeps the saved address.
  const ask = vi.fn<DialogHost>().mockResolvedValueOnce(null).mockResolvedValueOnce(1);
  onTestFinished(__registerDialogHost(ask));
  await moveTo();
  await findAndPress('Save');
  await waitFor(() => expect(ask).toHaveBeenCalledOnce());
  expect(ask.mock.calls[0]).toMatchObject([
    { items: [{ label: `Save mine: ${NEW}` }, { label: 'Keep what is saved: 7 Oak Rd' }] },
  ]);
  await screen.findByRole('button', { name: 'Save' });
  expect(onSaved).not.toHaveBeenCalled();
  await save();
  // The other phone's label survives too, and the visit takes the address that was kept, not the
  // one picked here.
  expect(await stored()).toMatchObject({ label: 'Shop', address_text: '7 Oak Rd' });
  expect(await addressOf(visit)).toBe('7 Oak Rd');
});

test('visits that were left behind take the address at the next save, though it changes nothing', async () => {
  const { visit, save, stored, redraw } = await editRental();
  async function saveAgain() {
    // Closing unmounts the editor, so it opens again with the stored row and without changes.
    redraw({ visible: false });
    redraw({ property: await stored() });
    await save();
  }
  await moveTo();
  backend.faults.next(RESTAMP, 'cut');
  await save();
  expect(phone.toasts).toEqual([expect.stringContaining("upcoming visits couldn't be updated")]);
  expect(await addressOf(visit)).toBe(OLD);

  await saveAgain();
  expect(await addressOf(visit)).toBe(NEW);
  await saveAgain();
  // Three saves make two requests: the one that was cut and its repeat. The last save finds no
  // visit left behind and sends none.
  expect(backend.faults.requests(RESTAMP)).toHaveLength(2);
});

test('a property is saved although the answer about its visits never comes', async () => {
  const { stored, onSaved } = await editRental();
  await moveTo();
  backend.faults.next(RESTAMP, 'stall');
  // Only the timeouts are faked, and they still advance with real time, as the waiting helpers
  // would otherwise hang. The jump of 10,000 ms below then takes the save past its wait for the
  // visits.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  await findAndPress('Save');
  await waitFor(() => expect(backend.faults.requests(RESTAMP)).toHaveLength(1));
  await act(() => vi.advanceTimersByTimeAsync(10_000));
  await waitFor(() => expect(onSaved).toHaveBeenCalledOnce());
  expect(phone.toasts).toEqual([expect.stringContaining("upcoming visits couldn't be updated")]);
  expect(await stored()).toMatchObject({ address_text: NEW });
});

test('it removes a property after asking, and its visits stay as they are', async () => {
  const { visit, stored, onClose } = await editRental();
  // The first press is declined and the second confirmed, so just one write may be sent.
  const answers = [false, true];
  __registerDialogHost(async () => answers.shift());
  await findAndPress('Remove this property');
  await findAndPress('Remove this property');
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  expect(backend.faults.requests(WRITE)).toHaveLength(1);
  const { id, archived } = await stored();
  // Removal archives the row instead of deleting it, so the visit's `property_id` still leads to a
  // property.
  expect(archived).toBe(true);
  expect(await phone.read(visit)).toMatchObject({ property_id: id, location_address: OLD });
});

test.each([
  ['Save', "Couldn't save the property. Please try again."],
  ['Remove this property', "Couldn't remove the property. Please try again."],
])('"%s", refused without an error, is no success', async (button, message) => {
  const { onSaved } = await editRental();
  __registerDialogHost(async () => true);
  // The role changes after the editor was opened, so the form is usable but its write is refused
  // without an error.
  await phone.signIn('crew');
  await fill('Property name', 'Shop');
  await findAndPress(button);
  await screen.findByText(message);
  expect(onSaved).not.toHaveBeenCalled();
});

test('a save that outlasts its editor reloads the list, and leaves the next editor open', async () => {
  const { redraw, onSaved, onClose } = await editRental();
  // Holds the answer back until `release`, by which time the first editor is closed and one for a
  // new property is open. Calling `onClose` then would shut the wrong editor.
  const slow = backend.faults.next(WRITE, 'late-answer');
  await findAndPress('Save');
  redraw({ visible: false });
  redraw({ property: null });
  slow.release();
  await waitFor(() => expect(onSaved).toHaveBeenCalledOnce());
  expect(onClose).not.toHaveBeenCalled();
});
