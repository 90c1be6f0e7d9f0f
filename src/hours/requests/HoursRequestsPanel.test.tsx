/*
 * Runs the owner's panel for correction requests against a test backend, from the list to the
 * decision and the history. Before each test a crew member submits one request and the owner signs
 * in, so the panel starts with a single row. The tests then cut answers, change the shift or
 * refuse calls, and check both what the screen offers and what the database holds. The backend and
 * the phone are shared, which is why leftover copies are removed first.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend';
import { MONDAY } from '../../../tests/support/homeDay';
import { hoursPhone } from '../../../tests/support/hoursPhone';
import type { PersonName } from '../../../tests/support/people';
import { phoneFrame } from '../../../tests/support/phoneFrame';
import '../../../tests/support/screens';
import { button, findAndPress, isOff, press } from '../../../tests/support/taps';
import { pause } from '@/core/net';
import { storage } from '@/platform/storage';
import { HoursRequestsPanel } from './HoursRequestsPanel';
import { saveHoursDraft, submitHoursDay } from './store';
import { refreshHoursWeek } from './weeks';

const backend = freshBackend();
const phone = hoursPhone(backend);
afterEach(cleanup);

const DECIDE = { path: '/rest/v1/rpc/hours_decide' };
const HOURS_CALLS = { path: /^\/rest\/v1\/rpc\/hours_/ };
/**
 * Matches the start of the row's label, as more text follows the day.
 */
const ROW = /^Cora Hedge · Mon 7 Apr 2025/;

/** The crew member asks to begin Monday's shift half an hour earlier. */
beforeEach(async () => {
  // The order matters: the shift must exist before the crew member loads the week, and the draft
  // must be saved before its day is submitted. Signing in as the owner comes last, since the panel
  // acts for whoever is signed in.
  await phone.addShift();
  await phone.signIn('crew');
  const [shift] = (await refreshHoursWeek(MONDAY)).lines;
  // Keeps the recorded end and moves just the start, from 7:00 to 6:30.
  const earlier = { ...shift!.recorded, start: `${MONDAY}T06:30:00+10:00` };
  await saveHoursDraft(shift!, earlier, 'Loaded the truck');
  await submitHoursDay(MONDAY);
  await phone.signIn('owner');
  // The previous test may have stored its request after the phone was emptied.
  const copies = (await storage.keys()).filter((key) => key.startsWith('HOURS_REQUESTS'));
  await storage.remove(...copies);
});

const onResolved = vi.fn(async () => {});
const panel = (active = true) => (
  <SafeAreaProvider initialMetrics={phoneFrame}>
    <HoursRequestsPanel active={active} onResolved={onResolved} />
  </SafeAreaProvider>
);
const reasonField = () => screen.getByLabelText<HTMLTextAreaElement>('Reason if declining');
/**
 * Reads the table itself, so a test sees what was stored and not merely what the panel claims.
 */
const statuses = () => phone.sql('select status, decision_reason from hours_requests');

/**
 * Opens the request and waits until it can be closed and nothing is loading. Pressing a decision
 * sooner could hit a button that is still off.
 */
async function review() {
  await findAndPress(ROW);
  await waitFor(() => expect(isOff('Close')).toBe(false));
  await waitFor(() => expect(screen.queryByLabelText('Loading…')).toBeNull());
}

test.each<PersonName>(['office', 'crew'])('the requests are not for the %s', async (who) => {
  await phone.signIn(who);
  // Forgets the calls made while the request was set up, so the list checked at the end holds
  // those of the panel alone.
  backend.faults.reset();
  render(panel());
  await act(() => pause(50)); // in which a request would be sent
  expect(screen.queryByText('Requests')).toBeNull();
  expect(backend.faults.requests(HOURS_CALLS)).toEqual([]);
});

test('an approval without an answer can only be sent again, also after a restart', async () => {
  const { unmount } = render(panel());
  await review();
  fireEvent.change(reasonField(), { target: { value: 'Fine ' } });
  // The answer gets lost, so the panel can't know whether the approval was stored. It must neither
  // claim success nor offer a different decision.
  backend.faults.next(DECIDE, 'cut');
  press('Approve correction');
  await screen.findByText(/^The decision is not confirmed yet/);
  // Unmounting and rendering anew stands for the restart: the pending decision has to come from
  // the phone's storage, not from the component's state.
  unmount();

  render(panel());
  await review();
  screen.getByText(/^The decision is not confirmed yet/);
  // The reason was typed with a space at its end and is kept trimmed. It is locked, so the retry
  // repeats the same decision.
  expect(reasonField().value).toBe('Fine');
  expect(reasonField().readOnly).toBe(true);
  expect(screen.queryByRole('button', { name: /^(Approve|Decline)/ })).toBeNull();
  press(/Retry$/);
  await screen.findByText('Approved');
  expect(await statuses()).toEqual([{ status: 'approved', decision_reason: 'Fine' }]);
});

test('a declined correction needs a reason, and is found in the history', async () => {
  render(panel());
  await review();
  // Spaces alone don't count as a reason, so the first press brings up the message instead of a
  // decision.
  fireEvent.change(reasonField(), { target: { value: '  ' } });
  await findAndPress('Decline');
  await screen.findByText('Tell the worker why this correction was not approved.');
  fireEvent.change(reasonField(), { target: { value: 'You began at seven' } });
  await findAndPress('Decline');
  await screen.findByText('Not approved');
  expect(await statuses()).toEqual([{ status: 'rejected', decision_reason: 'You began at seven' }]);
  await waitFor(() => expect(onResolved).toHaveBeenCalled());
  await findAndPress('Close');
  await screen.findByText('No hours requests to review');
  await findAndPress('History');
  await screen.findByRole('button', { name: ROW });
  // One reviewed request fits on the first page, so there is nothing more to load.
  expect(screen.queryByRole('button', { name: 'Load more' })).toBeNull();
});

test('a record that has changed since is not approved, not even by an earlier approval', async () => {
  render(panel());
  await review();
  backend.faults.next(DECIDE, 'cut');
  press('Approve correction');
  await screen.findByText(/^The decision is not confirmed yet/);
  await findAndPress('Close');
  // Moves the end of the shift to 15:30 while the approval is unconfirmed. The request was made
  // for the old record, so approving it now would overwrite a newer one.
  await phone.sql('update time_entries set clock_out = $1', `${MONDAY}T15:30+10`);

  await review();
  // From 7:00 to 15:30 are 8h 30m, which shows that reopening loads the record afresh.
  screen.getByText(/^Current record: 7:00.* · 8h 30m$/);
  press(/Retry$/);
  // The retry is settled as a conflict, not an approval, and after that there is nothing left to
  // retry.
  await waitFor(async () => expect(await statuses()).toMatchObject([{ status: 'conflict' }]));
  await waitFor(() => expect(screen.queryByRole('button', { name: /Retry$/ })).toBeNull());
});

test('a conflict leaves the owner to decline', async () => {
  await phone.sql('update time_entries set clock_out = $1', `${MONDAY}T15:30+10`);
  render(panel());
  await review();
  // Approval is off because the record no longer matches the request; declining changes no record,
  // so it stays possible.
  expect([isOff('Approve correction'), isOff('Decline')]).toEqual([true, false]);
});

test('a first load that fails does not say that nothing waits', async () => {
  // Fails every matching call until released, so repeated attempts by the app can't end the outage
  // early.
  const outage = backend.faults.next(HOURS_CALLS, { status: 503 }, { times: Infinity });
  render(panel());
  await screen.findByText(/^Could not refresh requests/);
  // An empty list would be a false statement here, as the request does exist but couldn't be
  // loaded.
  expect(screen.queryByText('No hours requests to review')).toBeNull();
  outage.release();
  press('Retry');
  await screen.findByRole('button', { name: ROW });
});

test('without the latest record nothing can be decided', async () => {
  render(panel());
  // Fails just the call for the latest record, so the list still loads and the row can be opened.
  backend.faults.next({ path: '/rest/v1/rpc/hours_request_current' }, { status: 503 }, { times: Infinity });
  await findAndPress(ROW);
  await screen.findByText(/^Could not check the latest record/);
  // Unlike in a conflict, declining is off too, as the owner can't see what the decision is about.
  expect([isOff('Approve correction'), isOff('Decline')]).toEqual([true, true]);
  backend.faults.reset();
  press(/Retry$/);
  await waitFor(() => expect(isOff('Approve correction')).toBe(false));
});

test('copies on the phone that cannot be read give way to the loaded requests', async () => {
  const first = render(panel());
  await findAndPress('History');
  await screen.findByText('No reviewed requests yet');
  first.unmount();
  const copies = (await storage.keys()).filter((key) => key.startsWith('HOURS_'));
  // Makes sure that a history copy exists to be spoiled; otherwise the test would pass without
  // testing it.
  expect(copies.some((key) => key.startsWith('HOURS_HISTORY_V1'))).toBe(true);
  // A lone brace is not valid JSON, so parsing each copy fails.
  for (const key of copies) await storage.set(key, '{');

  const view = render(panel());
  await screen.findByRole('button', { name: ROW });
  // Once the requests have loaded, the unreadable copies must not leave an error on the screen.
  await waitFor(() => expect(screen.queryByRole('button', { name: /^Could not refresh/ })).toBeNull());

  // When another tab is chosen, the open request closes. Back on this tab, the panel starts again.
  press(ROW);
  await screen.findByRole('button', { name: 'Close' });
  view.rerender(panel(false));
  expect(screen.queryByRole('button', { name: 'Close' })).toBeNull();
  view.rerender(panel());
  await waitFor(() => expect(button(ROW)).toBeDefined());
});
