/*
 * Runs the connected banks card with its real hook against scripted bank answers, and checks what
 * it draws, which toasts it raises and what it reports to its listener. Each test scripts the
 * reads, opens the card and presses its buttons. Calling `cleanup` and then `open` again stands
 * for a later visit, which is how the tests reach the cache that cards share. Several tests hold a
 * promise open to fix the order in which answers arrive.
 */
import { NavigationContainer } from '@react-navigation/native';
import { createNativeStackNavigator } from '@react-navigation/native-stack';
import { cleanup, render, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { aBankConnection } from '../../../tests/support/banks.ts';
import { findAndPress, isOff, press } from '../../../tests/support/taps.ts';
import { __registerToastHost, confirmDialog } from '@/core/dialogs';
import { setCachedCountry, setCachedUserId } from '@/core/identity';
import { ConnectedBanksCard } from './ConnectedBanksCard';
import { disconnectBank, reconcileBankConnections, syncBankConnections } from './connectionsData';
import { linkBank } from './linkBank';
import { resetConnectedBanksCache } from './useConnectedBanks';

vi.mock('@/core/dialogs', { spy: true });
vi.mock('./connectionsData', { spy: true });
vi.mock('./linkBank', { spy: true });

/**
 * The sync time is taken when the tests load, so that the row reads "Updated just now".
 */
const bank = aBankConnection({ balance_current_cents: 184250, last_synced_at: new Date().toISOString() });
const toasts: string[] = [];
const listener = { onConnections: vi.fn(), onReadFailed: vi.fn(), onChanged: vi.fn() };

beforeEach(() => {
  // Calls are counted in many of these tests, so counts from an earlier test must not carry over.
  // The usual answers are set again below.
  vi.clearAllMocks();
  resetConnectedBanksCache();
  setCachedUserId('owner');
  setCachedCountry('AU');
  // The array is emptied in place because it is the one that the toast host pushes to.
  toasts.length = 0;
  __registerToastHost(({ message }) => toasts.push(message));
  // The question before disconnecting is answered with yes, so a press leads straight to the
  // request.
  vi.mocked(confirmDialog).mockResolvedValue(true);
  vi.mocked(reconcileBankConnections).mockResolvedValue([bank]);
});
afterEach(cleanup);

const Stack = createNativeStackNavigator();

function open() {
  render(
    <NavigationContainer>
      <Stack.Navigator>
        {/* The app's screens also pass a new callback with each render. */}
        <Stack.Screen name="Home">
          {() => <ConnectedBanksCard {...listener} onConnections={(list) => listener.onConnections(list)} />}
        </Stack.Screen>
      </Stack.Navigator>
    </NavigationContainer>,
  );
}

test('a linked account folds away, and the next card shows it at once', async () => {
  open();
  await findAndPress('Linked bank accounts (1)');
  for (const text of ['Wattle Bank', '$1,842.50', 'Business account ••1001', 'Updated just now'])
    screen.getByText(text);
  // One call, with one argument, a list of one bank. The callback is new with each render, so this
  // also shows that a render alone doesn't report the list again.
  expect(listener.onConnections.mock.calls).toEqual([[[bank]]]);

  cleanup();
  // The second read fails, yet `getByText` finds the bank without waiting: the list comes from the
  // cache, and the failure is reported beside it.
  vi.mocked(reconcileBankConnections).mockResolvedValue(null);
  open();
  screen.getByText('Linked bank accounts (1)');
  await waitFor(() => expect(listener.onReadFailed).toHaveBeenCalled());
});

test('a bank that confirms its link late brings its payments, once', async () => {
  // The first visit finds no bank, and the later ones find it linked.
  vi.mocked(reconcileBankConnections).mockResolvedValueOnce([]);
  open();
  await screen.findByText('Link your bank');
  for (let visit = 0; visit < 2; visit++) {
    cleanup();
    open();
    await screen.findByText('Linked bank accounts (1)');
    // The first visit made one read, so the count is 2 and then 3. Waiting for it makes sure the
    // visit's own read has been asked for before `onChanged` is counted.
    await waitFor(() => expect(reconcileBankConnections).toHaveBeenCalledTimes(visit + 2));
    // The bank is new on the first pass of the loop and known on the second, so the count must
    // stay at one.
    expect(listener.onChanged).toHaveBeenCalledOnce();
  }
});

test('a disconnected bank goes, whatever a read says that began before', async () => {
  let answerOld: (list: [typeof bank]) => void = () => {};
  const old = new Promise<[typeof bank]>((resolve) => (answerOld = resolve));
  open();
  await findAndPress('Linked bank accounts (1)');
  cleanup();
  // This visit's read stays open until `answerOld` is called. The card can be used meanwhile
  // because it shows the cached bank.
  vi.mocked(reconcileBankConnections).mockReturnValueOnce(old);
  open();
  press('Linked bank accounts (1)');

  // The first attempt fails, which must leave the row in place for the second press.
  vi.mocked(disconnectBank).mockResolvedValueOnce(false).mockResolvedValueOnce(true);
  press('Disconnect Wattle Bank');
  await waitFor(() => expect(toasts).toEqual([expect.stringMatching(/^Couldn’t disconnect this bank/)]));

  const ended = { ...bank, status: 'disconnected', disconnected_at: bank.created_at } as const;
  vi.mocked(reconcileBankConnections).mockResolvedValueOnce([ended]);
  await findAndPress('Disconnect Wattle Bank');
  await screen.findByText('Wattle Bank ••1001 · Disconnected just now');
  expect(listener.onChanged).toHaveBeenCalledOnce();
  // The old read now answers that the bank is still linked. The card must ignore it, so the search
  // below has to run out of time.
  answerOld([bank]);
  await expect(screen.findByText('Linked bank accounts (1)', undefined, { timeout: 100 })).rejects.toThrow();
});

test('only one thing runs at a time, and a cancelled link says nothing', async () => {
  vi.mocked(reconcileBankConnections).mockResolvedValue([]);
  let leave: (result: Awaited<ReturnType<typeof linkBank>>) => void = () => {};
  vi.mocked(linkBank).mockReturnValueOnce(new Promise((resolve) => (leave = resolve)));
  open();
  await findAndPress('Link your bank');
  // The first link is still open, so this second press must not start another.
  press('Link your bank');
  expect(linkBank).toHaveBeenCalledOnce();
  leave({ ok: false, code: 'canceled', canceled: true });
  await waitFor(() => expect(isOff('Link your bank')).toBe(false));
  expect(toasts).toEqual([]);
  // Even a cancelled link is followed by a forced reconcile, not one that settles for the plain
  // list.
  expect(reconcileBankConnections).toHaveBeenLastCalledWith({ force: true });
});

// The first code has a message of its own; the second gets the general one.
test.each([
  ['bank_feed_link_expired', /^That bank link was left open/],
  ['bank_feeds_unavailable', /^Couldn’t link the bank/],
])('a link that fails with "%s"', async (code, toast) => {
  vi.mocked(reconcileBankConnections).mockResolvedValue([]);
  vi.mocked(linkBank).mockResolvedValueOnce({ ok: false, code });
  open();
  await findAndPress('Link your bank');
  await waitFor(() => expect(toasts).toEqual([expect.stringMatching(toast)]));
});

test.each([
  [{ added: 2, refresh: 'requested' }, '2 transactions pulled in.'],
  [{ added: 0, refresh: 'already_today' }, 'Your bank was already refreshed today.'],
] as const)('a refresh that answers %j', async (answer, toast) => {
  vi.mocked(syncBankConnections).mockResolvedValue({ ok: true, connections: [bank], ...answer });
  open();
  await findAndPress('Linked bank accounts (1)');
  press('Refresh');
  await waitFor(() => expect(toasts).toEqual([toast]));
  // The listener is told after a refresh that added nothing, too.
  expect(listener.onChanged).toHaveBeenCalledOnce();
});
