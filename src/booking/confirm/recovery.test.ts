/*
 * Runs the confirm step against a test backend whose requests can be cut, stalled or answered
 * late, and checks that an interrupted booking isn't saved twice and that its place, note and
 * quote are settled. Two helpers cause most interruptions: one leaves a saved job whose day order
 * failed, the other a saved job that the phone knows only from its draft. The tests then confirm
 * again, reopen the wizard or sync the queue, and compare the backend's jobs with the stored
 * receipt, the notes, the toasts and the wizard's callbacks. A fault has to be set before the
 * request it is meant for.
 */
import 'fake-indexeddb/auto';
import { describe, expect, test, vi } from 'vitest';
import type { Fault } from '../../../local/faults.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { bookingPhone, chooseSlot, DAY_ORDER, INSERT, lineOf } from '../../../tests/support/bookingPhone.ts';
import { setOnline } from '../../../tests/support/network.ts';
import { people } from '../../../tests/support/people.ts';
import { aClient, aJob, anInvoice } from '../../../tests/support/records.ts';
import { getBusinessDateOffset } from '@/core/businessDay';
import { fetchClientProperties } from '@/clients/properties/properties';
import { clearAllAuthCaches, setCachedBusinessId } from '@/core/identity';
import { getQueue } from '@/core/offline/queue';
import { updateJobOffline } from '@/core/offline/writers';
import { localizedDay } from '@/i18n/dates';
import { t } from '@/i18n/messages';
import { storage } from '@/platform/storage';
import { fetchDayContext } from '../day/dayContext';
import { getNotes, saveNote } from '../notes/journal';
import { startOpening } from '../opening/opening';
import { loadQuickAddOrderReceipt, saveQuickAddOrderReceipt } from '../records/orderReceipt';
import type { WizardState } from '../types';
import { handleConfirm } from './handleConfirm';
import { dismissSavedBookingRecovery } from './recovery';

const backend = freshBackend();
const phone = bookingPhone(backend);

/**
 * Reads the phone's storage, not the wizard's store, so a receipt counts here only if it would
 * survive a restart. Null means that no recovery is left.
 */
const storedReceipt = () => loadQuickAddOrderReceipt(people.owner.id);
/**
 * Polls for up to 30 seconds, because the job may be sent in the background after `handleConfirm`
 * has returned.
 */
const landed = () => vi.waitFor(async () => expect(await phone.booked()).toHaveLength(1), 30_000);
/**
 * The toast for a job that was stored differently from what is confirmed now. It names
 * `phone.day`, where the stored job is, even if the resumed booking asked for the next day.
 */
const savedEarlier = () => t('quickAdd.jobSavedEarlier', { date: localizedDay(phone.day) });

/** Makes the phone's storage refuse these keys. Returns the function that repairs it. */
function breakStorage(keyPart: string): () => void {
  // Bound before the spy is installed: calling `storage.set` inside the mock would call the mock
  // again, without end.
  const set = storage.set.bind(storage);
  const spy = vi
    .spyOn(storage, 'set')
    .mockImplementation((key, value) =>
      key.includes(keyPart) ? Promise.reject(new Error('full')) : set(key, value),
    );
  return () => spy.mockRestore();
}

/** Books a job before the day's only other job, but the day's order isn't saved. */
async function cutOffBooking(bushNoteId: string | null = null) {
  // Both jobs end up with place 1 in the database. The new one goes to index 0, so it is inserted
  // with `sortOrder` 0 + 1, and the other has 1 from the start. Only the day's order, which is cut
  // below, would move the other to 2.
  const [other] = await phone.fillDay({ sort_order: 1 });
  const w = await phone.wizard({ bushNoteId });
  chooseSlot(w, 'start');
  backend.faults.next(DAY_ORDER, 'cut');
  await handleConfirm(w);
  return { w, other, jobId: w.store.get().bookingId };
}

/** The job was saved, but the phone has only kept its draft. */
async function killedDuringInsert(state: Partial<WizardState> = {}) {
  const w = await phone.wizard({ draftEligible: true, ...state });
  // The job reaches the backend, but the phone isn't told. `writeNewJob` then tries to queue it,
  // which the broken storage refuses, so only the draft still knows the job's id.
  backend.faults.next(INSERT, 'lost-answer');
  const mend = breakStorage('pending_actions');
  await handleConfirm(w);
  // Mended before the caller goes on, since a resumed booking may have to be queued.
  mend();
  return w;
}

describe('an insert without an answer', () => {
  // Each of these faults leaves open whether the job was or can still be saved, so each has to
  // lead to the queue and not to an error. The id stays the same throughout, which keeps a second
  // insert from adding a second row.
  test.each<[string, Fault]>([
    ['that never arrived', 'cut'],
    ['that has landed', 'lost-answer'],
    ['that met a gateway', { status: 502 }],
    ['that met a full database', { status: 405, body: { code: '25006', message: 'read-only transaction' } }],
    ['that hangs', 'stall'],
  ])('%s ends as one job, with what was edited since', async (_case, fault) => {
    const w = await phone.wizard();
    const { bookingId } = w.store.get();
    backend.faults.next(INSERT, fault);
    const confirmed = handleConfirm(w);
    // Without a network, the queue isn't sent before the edit.
    setOnline(false);
    await confirmed;
    // The edit is made after the job was queued and before the queue is sent, so the replay has to
    // bring both the job and its new note.
    await updateJobOffline(bookingId, { notes: 'Bring a ladder' });

    expect(phone.toasts).toEqual([t('quickAdd.jobSavedPositionUncertain')]);
    expect(w.told.onSuccess).toHaveBeenCalledOnce();
    await phone.sync();
    expect(await phone.booked()).toMatchObject([{ id: bookingId, notes: 'Bring a ladder' }]);
    expect(await getQueue()).toEqual([]);
    // The member's own later edit mustn't be reported as a difference from what was saved earlier.
    expect(phone.toasts).not.toContain(savedEarlier());
  });

  // There is no `phone.sync` here: `queueUnanswered` has to start the replay itself.
  test('is sent again at once while the phone has a network', async () => {
    backend.faults.next(INSERT, { status: 502 });
    await handleConfirm(await phone.wizard());
    await landed();
  });

  test.each(['nobody', 'office'] as const)(
    'waits for its own member when %s is signed in by then',
    async (next) => {
      backend.faults.next(INSERT, 'stall');
      const confirmed = handleConfirm(await phone.wizard());
      // The request must have left under the owner before the sign-out. Otherwise the confirm
      // could stop earlier, and there would be no unanswered insert to keep.
      await vi.waitFor(() => expect(backend.faults.requests(INSERT)).toHaveLength(1), 30_000);
      clearAllAuthCaches();
      if (next === 'office') await phone.signIn('office');
      backend.faults.reset();
      await confirmed;
      await phone.sync();
      // Nothing may be sent while the owner is away. The toasts stay empty because
      // `queueUnanswered` returns before `reportQueued` once its member is no longer signed in.
      expect([await phone.booked(), phone.toasts]).toEqual([[], []]);

      await phone.signIn('owner');
      await phone.sync();
      expect(await phone.booked()).toHaveLength(1);
    },
  );

  test("that can't be queued either is found by the next confirm, with its quote", async () => {
    const quote = anInvoice({
      type: 'quote',
      client_id: phone.client.id,
      accepted_at: '2025-04-01T08:00:00Z',
    });
    await backend.insert('invoices', [quote]);
    const w = await phone.wizard({ selectedQuoteId: quote.id });
    backend.faults.next(INSERT, 'lost-answer');
    const mend = breakStorage('pending_actions');
    await handleConfirm(w);
    mend();
    // With neither an answer nor a place in the queue, the wizard stays open with a message. Its
    // store keeps `bookingId`, on which the next confirms depend.
    expect(w.store.get().stepMessage).toBe(t('quickAdd.offlineBookingNotSaved'));

    // This confirm only stops for a review of the changed day. The one after it passes
    // `checkQuote`, since the quote's job has this booking's own id, and takes the duplicate key
    // as a sign that the job has landed.
    await handleConfirm(w);
    expect(w.store.get().stepMessage).toBe(t('quickAdd.scheduleChangedReview'));
    await handleConfirm(w);
    expect(await phone.booked()).toMatchObject([{ origin_quote_id: quote.id }]);
    expect(w.told.onSuccess).toHaveBeenCalledOnce();
  });

  test('that is confirmed again at another price stays as it landed, and says so', async () => {
    const w = await killedDuringInsert({ lines: [lineOf('Hedging', 80)] });
    w.store.set({ lines: [lineOf('Hedging', 90)] });
    // Reads the day again so that the confirm doesn't stop for a changed schedule, as it does in
    // the test above.
    await fetchDayContext(w);
    await handleConfirm(w);
    // `isSameWork` compares client and service, not the price. So 90 doesn't make this another
    // job: the row keeps 80, and the toast says so.
    expect(await phone.booked()).toMatchObject([{ price: 80 }]);
    expect(phone.toasts).toEqual([savedEarlier()]);
  });

  test("doesn't swallow other work that is booked under its id", async () => {
    const earlier = aJob({ client_id: phone.client.id, service_type: 'Mowing' });
    await backend.insert('jobs', [earlier]);
    // The insert meets a duplicate key, and the stored job is "Mowing" instead of "Hedging".
    // `insertOnce` therefore takes a new id and inserts again, which leaves both jobs.
    await handleConfirm(await phone.wizard({ bookingId: earlier.id }));
    expect((await phone.booked()).map(({ service_type }) => service_type)).toEqual(['Mowing', 'Hedging']);
  });

  test('is finished, not repeated, when the app was closed meanwhile', async () => {
    const killed = await killedDuringInsert();
    const w = await phone.opened();
    await handleConfirm(w);
    expect(phone.dialog).not.toHaveBeenCalled();
    // The reported id is that of the closed wizard, so it must have come back with the draft. A
    // new id would have led to a second job.
    expect(w.told.onJobBooked.mock.calls).toEqual([[phone.day, killed.store.get().bookingId]]);
    expect(await phone.booked()).toHaveLength(1);
  });

  test('is finished, not repeated, when its offline note is taken up again', async () => {
    const note = await saveNote('Wes', '', '');
    await killedDuringInsert({ bushNoteId: note.id });
    const w = await phone.opened({ bushData: note });
    await handleConfirm(w);
    expect(w.told.onSuccess).toHaveBeenCalledOnce();
    expect([(await phone.booked()).length, await getNotes()]).toEqual([1, []]);
  });

  // With the service unchanged, the resumed booking is sent under its old id and ends as the one
  // stored job, and a toast tells of the difference. With "Gutters", `renewJobIdForOtherWork` sees
  // that `sentService` was "Hedging" and gives a new id, so both jobs stand and no such toast is
  // due.
  test.each([
    ['Hedging', ['Hedging']],
    ['Gutters', ['Hedging', 'Gutters']],
  ])('whose draft is resumed offline and booked as %s leaves %j', async (serviceName, booked) => {
    const shop = { id: aJob().id, client_id: phone.client.id, label: 'Shop', address_text: '9 Main St' };
    await backend.insert('client_properties', [{ ...shop, user_id: people.owner.id }]);
    const properties = await fetchClientProperties(phone.client.id);
    await killedDuringInsert({ properties, selectedLocationId: shop.id });

    setOnline(false);
    // The cut is repeated without limit, so the confirm can't reach the backend and has to rely on
    // the draft and the queue.
    backend.faults.next({}, 'cut', { times: Infinity });
    phone.dialog.mockResolvedValue(0);
    const w = await phone.opened();
    const date = getBusinessDateOffset(phone.day, 1);
    w.store.set({ serviceName, lines: [lineOf(serviceName, 90)], date, step: 'time' });
    await fetchDayContext(w);
    await handleConfirm(w);
    await phone.sync();
    // The address is checked on each job: the location chosen before the interruption has to
    // survive in the draft, even if the properties can't be read again.
    expect(await phone.booked()).toMatchObject(
      booked.map((service_type) => ({ service_type, location_address: '9 Main St' })),
    );
    expect(phone.toasts.includes(savedEarlier())).toBe(booked.length === 1);
  });

  // None of these changes touches the client or the service, so the stored job counts as the same
  // work and keeps its note "Side gate". The last column says whether the member has to be told
  // that the change wasn't saved.
  test.each([
    ['as it was', {}, false],
    ['with another note', { notes: 'Bring a ladder' }, true],
    ['without its note', { notes: '' }, true],
    ['at a fixed time', { manualTimeEnabled: true, manualTimeText: '14:30' }, true],
    ['for another member', { assignedTo: people.crew.id }, true],
  ])('whose draft is resumed offline %s says whether it differs', async (_how, change, isTold) => {
    await killedDuringInsert({ notes: 'Side gate' });
    setOnline(false);
    backend.faults.next({}, 'cut', { times: Infinity });
    phone.dialog.mockResolvedValue(0);
    const w = await phone.opened();
    w.store.set({ ...change, step: 'time' });
    await fetchDayContext(w);
    await handleConfirm(w);
    await phone.sync();
    expect(await phone.booked()).toMatchObject([{ notes: 'Side gate' }]);
    expect(phone.toasts.includes(savedEarlier())).toBe(isTold);
  });
});

describe('an answer that comes after the wizard was closed', () => {
  test('leaves the next opening alone, which waits for it', async () => {
    const w = await phone.wizard({ draftEligible: true });
    const held = backend.faults.next(INSERT, 'late-answer');
    const confirmed = handleConfirm(w);
    // From here on the job is in the table and only its answer is outstanding, which is the state
    // in which the wizard is to be reopened.
    await landed();
    const next = w.reopen({ initialClient: aClient() });
    // Not awaited yet: the opening waits for the running confirm, whose answer is released only on
    // the next line. Awaiting it here would hang.
    const opened = startOpening(next);
    held.release();
    await Promise.all([confirmed, opened]);

    // The new opening must not inherit the receipt or the step of the old booking. The old
    // wizard's callbacks stay silent too, so a toast is all that tells of the job.
    expect(next.store.get()).toMatchObject({ recoveryLoad: 'ready', orderReceipt: null, step: 'service' });
    expect(w.told.onSuccess).not.toHaveBeenCalled();
    expect(w.told.onJobBooked).not.toHaveBeenCalled();
    expect(phone.toasts).toEqual([expect.stringMatching(/^Booked for /)]);
  });

  test('is told when it is a refusal', async () => {
    const w = await phone.wizard({ client: aClient() });
    const held = backend.faults.next(INSERT, 'stall');
    const confirmed = handleConfirm(w);
    await vi.waitFor(() => expect(backend.faults.requests(INSERT)).toHaveLength(1), 30_000);
    w.hide();
    held.release();
    await confirmed;
    // The wizard is hidden, so its step message alone would go unseen and has to be shown as a
    // toast too. A refusal is final, which is why the queue stays empty.
    expect(phone.toasts).toEqual([w.store.get().stepMessage]);
    expect(await getQueue()).toEqual([]);
  });
});

describe('a saved booking', () => {
  test('gets its place and loses its note after a restart', async () => {
    const note = await saveNote('Wes', '', '');
    const { w: cut, other, jobId } = await cutOffBooking(note.id);
    // A cut connection isn't a refusal: the same receipt can still be finished, so only a retry is
    // offered, not the clearing of the recovery.
    expect(cut.store.get()).toMatchObject({
      stepMessage: t('quickAdd.jobOrderSavedNeedsRetry'),
      recoveryDismissable: false,
    });
    expect(cut.told.onSuccess).not.toHaveBeenCalled();

    const w = await phone.opened();
    await handleConfirm(w);
    // The planned order is the new job and then the other one, which gives them places 1 and 2 and
    // ends their tie at 1.
    expect(await phone.places()).toEqual([
      [jobId, 1],
      [other, 2],
    ]);
    expect(w.told.onJobBooked.mock.calls).toEqual([[phone.day, jobId]]);
    expect([await storedReceipt(), await getNotes()]).toEqual([null, []]);
  });

  test("leaves a day's order that has changed since", async () => {
    const { w } = await cutOffBooking();
    // A job added since makes the planned order outdated. The retry must leave the places alone: 1
    // and 1 from the cut booking, and 9 from this job.
    await phone.fillDay({ sort_order: 9 });
    await handleConfirm(w);
    expect(phone.toasts).toEqual([t('quickAdd.jobSavedPositionUncertain')]);
    expect((await phone.places()).map(([, place]) => place)).toEqual([1, 1, 9]);
  });

  test("doesn't pass for the extra work that the wizard is opened for", async () => {
    await cutOffBooking();
    const extraForInvoice = { id: 'invoice', invoice_number: 1042 };
    const w = await phone.opened({ initialClient: phone.client, extraForInvoice });
    await handleConfirm(w);
    // Polled, because the wizard's restart may still be running when the confirm returns.
    await vi.waitFor(
      () => expect(w.store.get()).toMatchObject({ recoveryLoad: 'ready', step: 'service' }),
      30_000,
    );

    expect(phone.toasts).toEqual([expect.stringMatching(/^Booked for /)]);
    expect(w.told.onSuccess).not.toHaveBeenCalled();
    expect(await storedReceipt()).toBeNull();
  });

  test("keeps its receipt when a new quote's site visit is booked past it", async () => {
    const { jobId } = await cutOffBooking();
    const quote = anInvoice({ type: 'quote', status: 'draft', client_id: phone.client.id });
    await backend.insert('invoices', [quote]);
    const w = await phone.wizard(
      { siteVisit: { quoteId: quote.id, invoiceNumber: 1 } },
      { startAsQuote: true },
    );
    await handleConfirm(w);
    await handleConfirm(w);

    expect(w.store.get().quoteStage).toBe('visit_done');
    expect(await phone.booked()).toHaveLength(2);
    // The first job still waits for its place, so the receipt of the site visit mustn't replace
    // the one that is needed to finish it.
    expect(await storedReceipt()).toMatchObject({ jobId });
  });

  test("stays until its note is gone, and is finished though its quote can't be linked", async () => {
    const note = await saveNote('Wes', '', '');
    const { w } = await cutOffBooking(note.id);
    // Only the wizard's copy of the receipt gets this quote. The quote is never put in the
    // backend, so linking it can't succeed.
    w.store.set({ orderReceipt: { ...w.store.get().orderReceipt!, quoteId: anInvoice().id } });
    const mend = breakStorage('');
    await handleConfirm(w);
    mend();
    expect(w.store.get().stepMessage).toBe(t('bush.deleteAfterSaveFailed'));
    // The receipt has to outlast a note that couldn't be removed. Without it, nothing would lead
    // back to the note, and the same work could be booked from it again.
    expect(await storedReceipt()).not.toBeNull();

    await handleConfirm(w);
    // A missing quote link is only reported. It doesn't hold back the receipt, or the recovery
    // could never end.
    expect(phone.toasts.at(-1)).toBe(t('quickAdd.quoteLinkIncomplete'));
    expect([await storedReceipt(), await getNotes()]).toEqual([null, []]);
  });

  test("isn't finished for another business", async () => {
    const { w } = await cutOffBooking();
    // The receipt still carries the owner's business id, which no longer matches the cached one.
    // It has to stay, so that the owner can finish it later.
    setCachedBusinessId(aClient().id);
    await handleConfirm(w);
    expect(w.store.get().stepMessage).toBe(t('common.dbErrSessionNeedsRefresh'));
    expect(await storedReceipt()).not.toBeNull();
  });
});

describe('clearing a recovery', () => {
  test('is asked first, and keeps the note of a job that is gone', async () => {
    const note = await saveNote('Wes', '', '');
    const { w, jobId } = await cutOffBooking(note.id);
    await phone.elsewhere(jobId, { scheduled_date: getBusinessDateOffset(phone.day, 1) });
    await handleConfirm(w);
    expect(w.store.get().stepMessage).toBe(t('quickAdd.savedBookingMoved'));

    // Until the dialog is agreed to, nothing may be cleared. The second call gets that agreement.
    await dismissSavedBookingRecovery(w);
    expect(await storedReceipt()).not.toBeNull();
    phone.dialog.mockResolvedValue(true);
    await dismissSavedBookingRecovery(w);
    expect(await storedReceipt()).toBeNull();
    expect(await getNotes()).toHaveLength(1);
    expect(w.told.onClose).toHaveBeenCalledOnce();
  });

  test("removes the note of a job that stands, whose series wouldn't follow", async () => {
    const note = await saveNote('Wes', '', '');
    const [jobId = ''] = await phone.fillDay({ client_id: phone.client.id, status: 'completed' });
    const ofJob = { businessId: people.owner.id, jobId };
    const work = {
      inheritTemplate: true,
      clientId: phone.client.id,
      serviceType: 'Hedging',
      price: 60,
      durationMinutes: 45,
    };
    // Stored directly, as if an earlier session had left it. The job is completed by now, so the
    // move of its weekly series is turned down.
    await saveQuickAddOrderReceipt({
      ...ofJob,
      date: phone.day,
      orderedIds: [jobId],
      bushNoteId: note.id,
      reanchor: { ...ofJob, ...work, frequency: 'Weekly', newDate: phone.day, originalDate: phone.day },
    });
    const w = await phone.opened();
    await handleConfirm(w);
    expect(w.store.get().stepMessage).toBe(t('quickAdd.savedBookingChanged'));

    phone.dialog.mockResolvedValue(true);
    await dismissSavedBookingRecovery(w);
    // Here the note goes, unlike in the test above: the finish was refused and the job's row still
    // exists, so `bookedNoteOf` returns the note's id. Keeping it would invite a second booking of
    // the same work.
    expect([await storedReceipt(), await getNotes()]).toEqual([null, []]);
    expect(w.told.onBushJobSaved).toHaveBeenCalledWith(note.id);
  });
});
