/*
 * Drives the whole screen of a member's hours, with navigation and phone storage around it and a
 * test backend behind it whose database takes SQL. A typical test adds a shift, opens the week of
 * MONDAY, drafts a correction in the sheet and sends it to the owner. Through backend.faults a
 * test holds back, cuts or loses chosen requests, to see what the screen shows in the meantime and
 * how it recovers.
 */
import { createNavigationContainerRef, NavigationContainer } from '@react-navigation/native';
import { createNativeStackNavigator } from '@react-navigation/native-stack';
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { freshBackend } from '../../tests/support/backend.ts';
import { setClock } from '../../tests/support/clock.ts';
import { MONDAY, TUESDAY } from '../../tests/support/homeDay.ts';
import { hoursPhone } from '../../tests/support/hoursPhone.ts';
import { people } from '../../tests/support/people.ts';
import { phoneFrame } from '../../tests/support/phoneFrame.ts';
import { aClient, aJob } from '../../tests/support/records.ts';
import '../../tests/support/screens.ts';
import { findAndPress, isOff, press } from '../../tests/support/taps.ts';
import { MenuProvider } from '@/app/menu/menu';
import type { Routes } from '@/app/navigation/routes';
import { setCachedRole } from '@/core/identity';
import { pause } from '@/core/net';
import { syncOfflineActions } from '@/core/offline/replay';
import { clockOutOffline } from '@/core/offline/writers';
import { resumeEvents } from '@/core/session';
import { storage } from '@/platform/storage';
import { MyHoursScreen } from './MyHoursScreen';

const backend = freshBackend();
const phone = hoursPhone(backend);
afterEach(cleanup);

const SUNDAY = '2025-04-13';
const SUBMIT = { path: '/rest/v1/rpc/hours_submit' };
const LINES = { path: '/rest/v1/rpc/hours_lines' };

const Stack = createNativeStackNavigator<Routes>();

/**
 * Signs in before rendering, as the screen loads the hours of the signed-in member. The navigation
 * ref is returned so that a test can change the route's params later, as a followed link does.
 */
async function open(date = MONDAY) {
  await phone.signIn('crew');
  setCachedRole('operator');
  const navigation = createNavigationContainerRef<Routes>();
  render(
    <SafeAreaProvider initialMetrics={phoneFrame}>
      <MenuProvider>
        <NavigationContainer ref={navigation} documentTitle={{ enabled: false }}>
          <Stack.Navigator screenOptions={{ headerShown: false }}>
            <Stack.Screen name="MyHours" component={MyHoursScreen} initialParams={{ date }} />
          </Stack.Navigator>
        </NavigationContainer>
      </MenuProvider>
    </SafeAreaProvider>,
  );
  return navigation;
}

const type = (label: string, value: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value } });

/**
 * Fills in the sheet and presses "Done", which keeps a draft on the phone without sending it. The
 * wait for the reason field to go makes sure that the sheet is closed before the next press.
 */
async function draft(line: RegExp, start: string) {
  await findAndPress(line);
  type('Start', start);
  type('Why?', 'Loaded the truck');
  press('Done');
  await waitFor(() => expect(screen.queryByLabelText('Why?')).toBeNull());
}

/**
 * Gives the attribute's text, "true" or "false", and not a boolean.
 */
const isOpen = (day: RegExp) => screen.getByRole('button', { name: day }).getAttribute('aria-expanded');

test('a day without hours says who can add them', async () => {
  await open();
  await screen.findByText('If you worked that day, ask the owner to add your hours.');
});

test('a link to a Sunday opens it in the week from the Monday before, each time that it is followed', async () => {
  await phone.addShift({ scheduled_date: SUNDAY });
  const navigation = await open(SUNDAY);
  await screen.findByText('Mon 7 Apr – Sun 13 Apr');
  await screen.findByText(/7:00\sAM – 3:00\sPM/i);
  // Closed by hand, so that the "true" at the end can only come from the second link.
  press(/^Sun 13 Apr/);
  expect(isOpen(/^Sun 13 Apr/)).toBe('false');
  press('Next week');
  await screen.findByText('Mon 14 Apr – Sun 20 Apr');

  // The date is the one that the screen was opened with, so attentionEvent is all that is new in
  // these params.
  act(() => navigation.setParams({ date: SUNDAY, attentionEvent: 'again' }));
  await screen.findByText('Mon 7 Apr – Sun 13 Apr');
  await waitFor(() => expect(isOpen(/^Sun 13 Apr/)).toBe('true'));
});

// A new date alone doesn't make a shift forgotten. From 19:00 to 02:00 are 7 hours and the shift
// still runs, although it is Tuesday by then; from 07:00 to 08:00 on the next day are 25 hours,
// and it counts as forgotten.
test.each([
  ['on its day', `${MONDAY}T20:00`, '07:00', false],
  ['past midnight', `${TUESDAY}T02:00`, '19:00', false],
  ['on the next day', `${TUESDAY}T08:00`, '07:00', true],
])('a shift without an end, %s', async (_when, now, begun, isForgotten) => {
  // Brisbane has +10 all year, which fits the offset written into clock_in below.
  setClock(`${now}[Australia/Brisbane]`);
  await phone.addShift({ clock_in: `${MONDAY}T${begun}+10`, clock_out: null });
  await open();
  await screen.findByRole('button', { name: 'Edit time for Shift' });
  // A running shift can't be corrected and is marked as running. A forgotten one has lost that
  // mark and can be given its end.
  expect(isOff('Edit time for Shift')).toBe(!isForgotten);
  expect(!screen.queryByText(/^Still running/)).toBe(isForgotten);
  if (!isForgotten) return;
  press('Edit time for Shift');
  type('Finish', '15:00');
  type('Why?', 'Forgot to clock out');
  press('Done');
  await findAndPress('Send to owner');
  await screen.findByText('Awaiting owner');
});

test('a correction that wasn’t sent yet goes on from what was typed', async () => {
  await phone.addShift();
  await open();
  await draft(/^Edit time for Shift/, '06:30');
  // The line is opened a second time. The field must now hold the drafted 06:30 and not the
  // recorded 07:00.
  press(/^Edit time for Shift/);
  expect(screen.getByLabelText('Start')).toHaveProperty('value', '06:30');
});

test('a saved correction brings the button that sends it into view, below all jobs of the day', async () => {
  // The spies sit on Element.prototype and would reach into all later tests of this file.
  onTestFinished(() => void vi.restoreAllMocks());
  // Places the button at 900 to 948 and all other elements at 200 to 600, so that the button lies
  // below the visible page. It has to be a plain function, as the answer depends on the element it
  // is called on.
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockImplementation(function (this: Element) {
    return this.textContent === 'Send to owner'
      ? new DOMRect(0, 900, 300, 48)
      : new DOMRect(0, 200, 300, 400);
  });
  const scroll = vi.spyOn(Element.prototype, 'scroll').mockImplementation(() => {});
  await phone.addShift();
  await open();
  await draft(/^Edit time for Shift/, '6:30');
  // The button ends at 948 and the page at 600, so 348 would just bring it in, and 368 leaves 20
  // below it. The scroll comes half a second after saving, hence the wait.
  await waitFor(() => expect(scroll).toHaveBeenCalledWith(expect.objectContaining({ top: 368 })));
});

test('a closed day says that its correction wasn’t sent, as each day is sent by itself', async () => {
  await phone.addShift();
  await phone.addShift({ scheduled_date: TUESDAY });
  await open();
  await draft(/^Edit time for Shift/, '06:30');
  press(/^Tue 8 Apr/);
  await draft(/^Edit time for Shift/, '06:45');
  await findAndPress('Send to owner');
  await screen.findByText('Awaiting owner');

  // The pattern asks for "not sent" in the heading's name, so this press also proves the mark on
  // the closed day.
  press(/^Mon 7 Apr.*not sent/);
  await findAndPress('Send to owner');
  await screen.findByText('Awaiting owner');
  press(/^Mon 7 Apr/);
  expect(screen.queryByText('Draft · not sent')).toBeNull();
});

test('copies on the phone that cannot be read give way to the loaded week', async () => {
  await phone.addShift();
  await open();
  await draft(/^Edit time for Shift/, '06:30');
  cleanup();
  const copies = (await storage.keys()).filter((key) => key.startsWith('HOURS_'));
  // Without a stored week there would be nothing to spoil, and the rest of the test would prove
  // nothing.
  expect(copies.some((key) => key.startsWith('HOURS_WEEK_V1'))).toBe(true);
  // A lone brace is not valid JSON, so parsing any of these copies fails.
  for (const key of copies) await storage.set(key, '{');

  // While the answer is held back, only a readable copy could show a week. The progress bar proves
  // that none was used.
  const answer = backend.faults.next(LINES, 'stall');
  await open();
  await screen.findByRole('progressbar');
  answer.release();
  await screen.findByRole('button', { name: 'Edit time for Shift' });
  await waitFor(() => expect(screen.queryByRole('button', { name: /^Could not refresh/ })).toBeNull());
});

test('on a full phone the older copy of a week does not take the place of the loaded one', async () => {
  await phone.addShift();
  await open();
  await screen.findByText(/7:00\sAM – 3:00\sPM/i);
  cleanup();
  // Changed in the database alone, so the copy on the phone still ends at 3:00 PM while the
  // backend says 4:00 PM.
  await phone.sql('update time_entries set clock_out = $1', `${MONDAY}T16:00+10`);
  // From here on the loaded week can't be stored over the older copy.
  vi.spyOn(storage, 'set').mockRejectedValue(new Error('disk full'));
  onTestFinished(() => vi.mocked(storage.set).mockRestore());

  await open();
  await screen.findByText(/7:00\sAM – 4:00\sPM/i);
  await act(() => pause(100)); // in which the copy would be read
  screen.getByText(/7:00\sAM – 4:00\sPM/i);
});

test('what could not be sent of a day stays, and is confirmed by the next try', async () => {
  await phone.addShift();
  const client = aClient({ name: 'Nora' });
  await backend.insert('clients', [client]);
  await backend.insert('jobs', [
    aJob({
      client_id: client.id,
      scheduled_date: MONDAY,
      assigned_to: people.crew.id,
      started_at: `${MONDAY}T08:00+10`,
      completed_at: `${MONDAY}T09:00+10`,
    }),
  ]);
  await open();
  await draft(/^Edit time for Shift/, '06:30');
  await draft(/^Edit time for Nora/, '08:15');
  await waitFor(() => expect(screen.getAllByText('Draft · not sent')).toHaveLength(2));

  // Each of the two drafts is sent in its own request. The second one loses its answer, so the
  // phone can't tell whether the owner has that draft.
  backend.faults.next(SUBMIT, 'lost-answer', { nth: 2 });
  await findAndPress('Send to owner');
  await screen.findByText(/^Some changes reached the owner/);
  await waitFor(() => expect(isOff('Send to owner')).toBe(false));
  screen.getByText('Awaiting owner');
  // The draft may have arrived.
  expect(isOff(/^Edit time for Nora/)).toBe(true);
  // A draft that the owner may already hold can't be thrown away on the phone either.
  expect(screen.queryByRole('button', { name: 'Discard draft' })).toBeNull();

  await findAndPress('Send to owner');
  await waitFor(() => expect(screen.getAllByText('Awaiting owner')).toHaveLength(2));
  expect(screen.queryByText(/^Some changes reached the owner/)).toBeNull();
  // Two rows and not three: the repeated sending confirmed the request for Nora's job and didn't
  // add another.
  expect(await phone.sql('select id from hours_requests')).toHaveLength(2);
});

test('hours that could not be loaded come by themselves once the signal is back', async () => {
  await phone.addShift();
  // Without an end to the count, repeated requests are cut as well, until the release below.
  const cut = backend.faults.next(LINES, 'cut', { times: Infinity });
  await open();
  await screen.findByText(/^Could not refresh your hours/);
  // A failed load must not look like a week in which nothing was worked.
  expect(screen.queryByText(/^No hours/)).toBeNull();

  cut.release();
  // Fired by hand in place of a real return of the signal. Nobody presses a retry button here.
  resumeEvents._emit();
  await screen.findByRole('button', { name: 'Edit time for Shift' });
  expect(screen.queryByText(/^Could not refresh/)).toBeNull();
});

test('a clock-out that waited on the phone ends the shift on show as soon as it arrives', async () => {
  setClock(`${MONDAY}T15:00[Australia/Brisbane]`);
  await phone.addShift({ clock_out: null });
  await open();
  await screen.findByText(/^Still running/);
  const [{ id }] = await phone.sql('select id from time_entries');
  // Puts the clock-out into the queue on the phone, and the next call sends it. The screen itself
  // isn't touched, so it must learn of the new end by itself.
  await clockOutOffline(id, `${MONDAY}T14:30:00+10:00`, MONDAY);
  await syncOfflineActions();
  await screen.findByText(/7:00\sAM – 2:30\sPM/i);
});

test('once a day was sent, the week that is on show by then is loaded', async () => {
  await phone.addShift();
  await open();
  await draft(/^Edit time for Shift/, '06:30');
  // The answer is held until its release, which leaves time to change the week while the sending
  // is under way.
  const answer = backend.faults.next(SUBMIT, 'late-answer');
  await findAndPress('Send to owner');
  await waitFor(() => expect(backend.faults.requests(SUBMIT)).toHaveLength(1));
  press('Next week');
  await screen.findByRole('button', { name: /^Mon 14 Apr/ });
  // Set only after the next week is on show, and only for requests that name its Monday. The
  // failure at the end can therefore only come from loading that week again after the sending.
  backend.faults.next({ ...LINES, body: '2025-04-14' }, 'cut', { times: Infinity });
  answer.release();
  await screen.findByRole('button', { name: /^Could not refresh your hours/ });
});

test('without a signal the last week stays on show, and nothing of it can be sent', async () => {
  await phone.addShift();
  await open();
  await draft(/^Edit time for Shift/, '06:30');
  // Set after the first week was loaded, so that there is something to go on showing.
  backend.faults.next(LINES, 'cut', { times: Infinity });
  press('Next week');
  await screen.findByText('Showing the last loaded period.');
  await screen.findByRole('button', { name: /^Could not refresh your hours/ });
  expect(isOff('Send to owner')).toBe(true);

  press('Previous week');
  // The lines still can't be fetched, so going back to the week that is loaded is enough to allow
  // sending again.
  await waitFor(() => expect(isOff('Send to owner')).toBe(false));
  await findAndPress('Discard draft');
  await waitFor(() => expect(screen.queryByText('Draft · not sent')).toBeNull());
});
