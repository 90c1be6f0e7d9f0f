/*
 * Plays the first-job guide on a small home screen against a test backend. `open` stores a stage,
 * mounts the screen and waits for a finished load. The screen hands its current scope and guide
 * out through `home`, where the tests report events, such as a booking or a delivered invoice, and
 * look at the result. One test walks the whole way; the others start at a stage in the middle or
 * check when the guide, the import and the bank offer appear.
 */
import { act, fireEvent, screen, waitFor } from '@testing-library/react';
import { useEffect, useState } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import type { ScreenProps } from '@/app/navigation/routes';
import * as capabilities from '@/app/capabilities';
import { setCachedRole } from '@/core/identity';
import { BANK_OFFER_PART } from './bankOffer';
import { type FirstJobProgress, saveFirstJobProgress, saveFirstRunValue } from '@/app/firstRun/firstRun';
import { freshBackend } from '../../../../tests/support/backend.ts';
import { homePhone, MONDAY, TUESDAY } from '../../../../tests/support/homeDay.ts';
import { aHomeJob } from '../../../../tests/support/homeJobs.ts';
import { showAsHome, useTestScope } from '../../../../tests/support/homeRoute.tsx';
import { people } from '../../../../tests/support/people.ts';
import { aClient, anInvoice } from '../../../../tests/support/records.ts';
import { findAndPress } from '../../../../tests/support/taps.ts';
import type { HomeScope } from '../scope';
import { FirstJobGuide } from './FirstJobGuide';
import { guideJobAmong } from './guideRules';
import { type HomeGuide, useHomeGuide } from './useHomeGuide';

const backend = freshBackend();
const phone = homePhone(backend);
const [openAddClient, openBooking, setNotice] = [vi.fn(), vi.fn(), vi.fn()];
/**
 * Set again whenever the scope or the guide changes, so read it afresh after each wait: a value
 * taken out earlier belongs to an old render.
 */
let home: { scope: HomeScope; guide: HomeGuide; showDay: (day: string) => void };

beforeEach(() => {
  vi.clearAllMocks();
  setCachedRole('admin');
});

/**
 * The progress is stored before the screen mounts, so that the guide finds it when it starts. The
 * returned navigation shows where a tap has led.
 */
async function open(progress: FirstJobProgress, activeClientCount = 0) {
  await saveFirstJobProgress(people.owner.id, progress);
  function Home({ navigation, route }: ScreenProps<'Home'>) {
    const [day, showDay] = useState(MONDAY);
    const scope = useTestScope({ day, navigation, setNotice });
    const start = route.params?.startFirstJobGuide;
    const guide = useHomeGuide(scope, { start, activeClientCount, showDay, openAddClient, openBooking });
    useEffect(() => void (home = { scope, guide, showDay }), [scope, guide]);
    return <FirstJobGuide guide={guide} />;
  }
  const navigation = showAsHome(Home);
  await waitFor(() => expect(home.scope.data.loadCount).toBeGreaterThan(0));
  return navigation;
}

/**
 * Waits until the day holds exactly these jobs in this order. Without arguments it waits for an
 * empty day.
 */
const shows = (...jobIds: string[]) =>
  waitFor(() => expect(home.scope.data.rawJobs.map(({ id }) => id)).toEqual(jobIds));

// The guide moves on in two ways here: by its own buttons, and by what the home screen reports to
// it through `clientAdded`, `booked` and `invoiceDelivered`.
test('leads from the first client to the sent invoice', async () => {
  await open({ stage: 'client' });
  await findAndPress('Add a client');
  expect(openAddClient).toHaveBeenCalledOnce();

  const client = aClient();
  await backend.insert('clients', [client]);
  act(() => home.guide.clientAdded(client.id));
  await findAndPress('Continue booking');
  await waitFor(() => expect(openBooking).toHaveBeenCalledWith(expect.objectContaining({ id: client.id })));

  // The screen still shows Monday. The job can only appear because `booked` turns to the day that
  // it is given.
  const id = await phone.book({ scheduled_date: TUESDAY });
  act(() => home.guide.booked(TUESDAY, id));
  await shows(id);
  await screen.findByText(/booked for this day only/);
  await findAndPress('Mark job done');
  await screen.findByText('Review the invoice');
  await waitFor(async () => expect((await phone.read(id)).status).toBe('completed'));

  // A day without the job. The first tap on "Review invoice" then only leads back to Tuesday and
  // opens nothing; the second, with the job in view, opens the invoice.
  act(() => home.showDay('2025-04-09'));
  await shows();
  await findAndPress('Review invoice');
  await shows(id);
  expect(home.scope.invoiceFlow.visible).toBe(false);
  await findAndPress('Review invoice');
  expect(home.scope.invoiceFlow.jobForModal?.id).toBe(id);

  // The delivery of some other job's invoice must leave the stage as it is.
  act(() => home.guide.invoiceDelivered('another job'));
  screen.getByText('Send the invoice');
  act(() => home.guide.invoiceDelivered(id));
  await findAndPress('Got it');
  expect(screen.queryByText('Invoice sent')).toBeNull();
});

// The words "for this day only" would be untrue of a weekly job, so the heading appears without
// them.
test('a first job that was made to repeat isn’t called the only one', async () => {
  const jobId = await phone.book({ frequency: 'Weekly' });
  await open({ stage: 'booked', jobId, date: MONDAY });
  await shows(jobId);
  await screen.findByText('First job booked');
  expect(screen.queryByText(/booked for this day only/)).toBeNull();
});

test.each(['booked', 'review'] as const)(
  'an invoice sent from the card counts in the stage %s',
  async (stage) => {
    const jobId = await phone.book();
    await open({ stage, jobId, date: MONDAY });
    // The guide has to be on screen before the delivery is reported, or the event might come
    // before the stored stage is read.
    await screen.findByText('Skip guide');
    act(() => home.guide.invoiceDelivered(jobId));
    screen.getByText('Invoice sent');
  },
);

// Nothing reports a delivery here. The guide has to see from the job's payment status and invoice
// that the sending is done, whichever of the three stages was stored.
test.each(['booked', 'review', 'send'] as const)(
  'in the stage %s an invoice that closing the day has sent is not asked for again',
  async (stage) => {
    const jobId = await phone.book({ status: 'completed' });
    const invoice = anInvoice({ client_id: (await phone.read(jobId)).client_id });
    await backend.insert('invoices', [invoice]);
    await backend.regions.AU.db.query(
      `update jobs set payment_status = 'invoiced', invoice_id = $2 where id = $1`,
      [jobId, invoice.id],
    );
    await open({ stage, jobId, date: MONDAY });
    await screen.findByText('Invoice sent');
  },
);

// The balance covers one visit. In the stage "booked" the tap completes the visit first, in
// "review" it is complete already, and both ways end with the job as prepaid.
test.each([
  ['booked', 'pending', 'Mark job done'],
  ['review', 'completed', 'Review invoice'],
] as const)('in the stage %s a visit that was paid ahead is not billed', async (stage, status, name) => {
  const jobId = await phone.book({ status });
  const { client_id, service_type } = await phone.read(jobId);
  await backend.insert('prepaid_balances', [
    { user_id: people.owner.id, client_id: client_id!, service_type, total_visits: 1 },
  ]);
  await open({ stage, jobId, date: MONDAY });
  await findAndPress(name);
  // The prepaid status has to arrive first: the check after it is that asking for the invoice of
  // such a job opens nothing.
  await waitFor(() => expect(home.scope.data.rawJobs).toMatchObject([{ payment_status: 'prepaid' }]));
  await act(async () => home.guide.openInvoice());
  expect(home.scope.invoiceFlow.visible).toBe(false);
});

test('a first job that was paid in cash is not billed: the guide ends', async () => {
  const jobId = await phone.book({ status: 'completed' });
  await open({ stage: 'booked', jobId, date: MONDAY });
  // The stored stage is still "booked", but the job is completed, so the guide goes straight to
  // the invoice.
  await screen.findByText('Review the invoice');
  // Changed behind the screen's back, so the guide learns of it only through the reload that
  // follows.
  await backend.regions.AU.db.query(`update jobs set payment_status = 'paid' where id = $1`, [jobId]);
  await act(() => home.scope.data.fetchRemoteData());
  await waitFor(() => expect(home.guide.active).toBe(false));
});

test('a client who can’t be read is told of, and the booking opens without them', async () => {
  await open({ stage: 'job', clientId: aClient().id });
  // Every read of clients fails from here on, so a repeated request can't succeed and hide the
  // failure.
  backend.faults.next({ path: '/rest/v1/clients' }, { status: 400 }, { times: Infinity });
  await findAndPress('Continue booking');
  await waitFor(() => expect(openBooking).toHaveBeenCalledWith(undefined));
  expect(setNotice).toHaveBeenCalledWith(expect.stringContaining('We couldn’t load that client'));
});

test('the help menu starts the guide on a home screen that is open already', async () => {
  const navigation = await open({ stage: 'off' }, 10);
  // Waits until the guide has started up with the stage "off", so that it is the new parameter
  // that sets it going.
  await waitFor(() => expect(home.guide.ready).toBe(true));
  act(() => navigation.setParams({ startFirstJobGuide: true }));
  await screen.findByText('Choose a client');
  // The parameter is taken away once used, and so can be set again for another start.
  expect(navigation.getCurrentRoute()?.params).toEqual({});
  expect(screen.queryByTestId('first-run-import')).toBeNull();
});

// Nine is the highest count with an offer: the test before this one opens with ten and finds none.
test('below ten clients the owner is offered to import them', async () => {
  const navigation = await open({ stage: 'client' }, 9);
  fireEvent.click(await screen.findByTestId('first-run-import'));
  expect(navigation.getCurrentRoute()).toMatchObject({
    name: 'Clients',
    params: { openImport: 'home_guide' },
  });
});

test('bank feeds are offered once the guide is over', async () => {
  vi.spyOn(capabilities, 'isUsBankFeedBusiness').mockReturnValue(true);
  await saveFirstRunValue(people.owner.id, BANK_OFFER_PART, 'on');
  const navigation = await open({ stage: 'client' });
  await waitFor(() => expect(home.guide.bankOffer.visible).toBe(true));
  // The offer counts as visible while the guide runs, but its card is held back until the guide is
  // skipped.
  expect(screen.queryByTestId('home-connect-bank-card')).toBeNull();
  await findAndPress('Skip guide');
  await findAndPress('Bank Feeds');
  expect(navigation.getCurrentRoute()).toMatchObject({ name: 'BankFeed', params: { entry: 'sample' } });
  // Following the offer also ends it.
  expect(home.guide.bankOffer.visible).toBe(false);
});

test('the office is not guided, whatever the phone has stored for the owner', async () => {
  await phone.signIn('office');
  setCachedRole('office');
  await open({ stage: 'client' });
  // A guide that stays away gives no sign to wait for. This write starts after the guide's own
  // read, so once it is done, `ready` would have had its chance to turn true.
  await act(() => saveFirstRunValue('anybody', 'later', 'than the guide’s read'));
  expect(home.guide.ready).toBe(false);
});

// Monday alone leaves two jobs, so none is picked. With the client "bo" one is left, and that very
// object is returned.
test('a booking that named no job is followed only when day and client leave one', () => {
  const jobs = ['ada', 'bo'].map((clientId) => aHomeJob({ clientId, scheduled_date: MONDAY }));
  expect(guideJobAmong(jobs, { stage: 'booked', date: MONDAY })).toBeUndefined();
  expect(guideJobAmong(jobs, { stage: 'booked', date: MONDAY, clientId: 'bo' })).toBe(jobs[1]);
});
