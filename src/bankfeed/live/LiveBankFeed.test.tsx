/*
 * Tests the live feed as an owner meets it: the component is rendered in a navigation stack, while
 * loading, answering and the confirm dialog get their results from the tests. `before` and `after`
 * hold the same payment as a guess and as confirmed, so the text on the screen tells which answer
 * won. Tests about order hold answers back with `later` and release them one by one. Toasts are
 * gathered in an array, and `onChanged` shows whether the screen around was told.
 */
import { NavigationContainer } from '@react-navigation/native';
import { createNativeStackNavigator } from '@react-navigation/native-stack';
import { act, cleanup, render, screen, waitFor, within } from '@testing-library/react';
import { type ComponentProps, useState } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { aFeedInvoice, aFeedLine, aLiveFeed } from '../../../tests/support/banks.ts';
import { button, findAndPress, isOff, press } from '../../../tests/support/taps.ts';
import type { LiveFeed } from '../../../supabase/functions/_shared/bank/types';
import { __registerToastHost, confirmDialog } from '@/core/dialogs';
import { setCachedCountry } from '@/core/identity';
import { resumeEvents } from '@/core/session';
import { type LiveFeedResult, feedAction, loadLiveFeed } from '../connections/liveFeedData';
import { LiveBankFeed } from './LiveBankFeed';
import { LOADING_FALLBACK_MS } from './ui/FeedWait';

// With `spy: true` the modules keep their real code and calls are recorded. That code still runs
// for functions that are given no result in `beforeEach`.
vi.mock('@/core/dialogs', { spy: true });
vi.mock('../connections/liveFeedData', { spy: true });

const invoice = aFeedInvoice({ clientName: 'Kim Hale', number: 601, amountCents: 16500 });
const guess = aFeedLine({
  description: 'K HALE',
  amountCents: 16500,
  action: 'best_guess',
  reason: 'name_match',
  invoiceIds: [invoice.id],
  canRemember: true,
});
const paid = aFeedInvoice({ ...invoice, status: 'paid' });
/**
 * Keeps the id of `guess`, so going from one to the other changes a payment rather than adding a
 * second.
 */
const confirmed = { ...guess, action: 'confirmed', reason: 'owner_confirmed' } as const;
const before = aLiveFeed([guess], [invoice]);
const after = aLiveFeed([confirmed], [paid]);

const ok = (feed: LiveFeed): LiveFeedResult => ({ ok: true, feed });
const refused = (code = 'bank_feeds_unavailable'): LiveFeedResult => ({ ok: false, code });
const loads = vi.mocked(loadLiveFeed);
const answers = vi.mocked(feedAction);
const toasts: string[] = [];
const onChanged = vi.fn();

/** An answer that comes when the test says so. */
function later() {
  const { promise, resolve } = Promise.withResolvers<LiveFeedResult>();
  // `act` lets React render the result before the next line of the test looks at the screen.
  return { promise, come: (answer: LiveFeedResult) => act(async () => resolve(answer)) };
}

// The defaults are a feed with an open guess, an answer that succeeds and an owner who says yes.
// Tests override them, often for one call with the `Once` forms.
beforeEach(() => {
  vi.clearAllMocks();
  setCachedCountry('AU');
  toasts.length = 0;
  __registerToastHost(({ message }) => toasts.push(message));
  vi.mocked(confirmDialog).mockResolvedValue(true);
  loads.mockResolvedValue(ok(before));
  answers.mockResolvedValue(ok(after));
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

const Stack = createNativeStackNavigator();

/** Returns a function that changes the props, as the screen around the feed does. */
function open(given: Partial<ComponentProps<typeof LiveBankFeed>> = {}) {
  let change: (props: typeof given) => void = () => {};
  function Host() {
    const [props, setProps] = useState(given);
    change = (next) => act(() => setProps({ ...props, ...next }));
    return <LiveBankFeed reloadKey={0} onChanged={onChanged} {...props} />;
  }
  render(
    <NavigationContainer>
      <Stack.Navigator>
        <Stack.Screen name="Home" component={Host} />
      </Stack.Navigator>
    </NavigationContainer>,
  );
  // Looks up `change` at the time of the call, because each render of `Host` replaces it. Handing
  // out `change` itself would fix the one of the first render, whose merge would lose props set
  // since.
  return (next: typeof given) => change(next);
}

test('a confirmed payment stays paid when an older load lands after it, and a second tap sends nothing', async () => {
  const change = open();
  await screen.findByText('Looks like Kim Hale · #601');
  // This load starts before the answer is sent and lands after it, still with the guess. Its
  // result has to be dropped, or the confirmed payment would turn back into a question.
  const oldLoad = later();
  loads.mockReturnValueOnce(oldLoad.promise);
  change({ reloadKey: 1 });
  const answer = later();
  answers.mockReturnValueOnce(answer.promise);
  press('Confirm');
  press('Confirm');
  press('Not this one');
  expect(isOff('Confirm')).toBe(true);
  await answer.come(ok(after));
  await oldLoad.come(ok(before));

  screen.getByText('Confirmed by you');
  expect(screen.queryByText('Looks like Kim Hale · #601')).toBeNull();
  const said = { invoiceId: invoice.id, remember: true };
  expect(answers.mock.calls).toEqual([['confirm', guess.id, said]]);
  expect(toasts).toEqual(['Marked paid.']);
  expect(onChanged).toHaveBeenCalledOnce();
});

test('of two loads the newer one counts, whichever lands last', async () => {
  // The newer load lands first with the confirmed payment, then the older one fails. That failure
  // must not replace what is shown.
  const [first, second] = [later(), later()];
  loads.mockReturnValueOnce(first.promise).mockReturnValueOnce(second.promise);
  const change = open();
  change({ reloadKey: 1 });
  await second.come(ok(after));
  await first.come(refused());
  screen.getByText('Confirmed by you');
});

test('after a lost answer all is read again, and nothing is called paid before that', async () => {
  open();
  await screen.findByText('Looks like Kim Hale · #601');
  // With this refusal the app can't tell whether the answer was stored. The next load shows that
  // it was, so the card turns to confirmed although the toast is the error and not "Marked paid."
  answers.mockResolvedValueOnce(refused());
  loads.mockResolvedValueOnce(ok(after));
  press('Confirm');
  await screen.findByText('Confirmed by you');
  expect(toasts).toEqual([expect.stringMatching(/^Couldn’t load your bank feed/)]);
  // The backend had taken the answer, so the screen around must reload too.
  await waitFor(() => expect(onChanged).toHaveBeenCalledOnce());
});

test('an answer that comes after the feed was closed still counts for the screen around', async () => {
  open();
  await screen.findByText('Looks like Kim Hale · #601');
  const answer = later();
  answers.mockReturnValueOnce(answer.promise);
  press('Confirm');
  // Unmounts the feed while the answer is under way. The payment is stored all the same, so
  // `onChanged` must not depend on the component still being there.
  cleanup();
  await answer.come(ok(after));
  expect(onChanged).toHaveBeenCalledOnce();
});

test('only a confirmation may go on although it looks like a duplicate', async () => {
  open();
  await screen.findByText('Looks like Kim Hale · #601');
  // Refuses each call until told otherwise, so the rejection meets the duplicate code too, and
  // gets a toast instead of the question.
  answers.mockResolvedValue(refused('bank_feed_possible_duplicate'));
  press('Not this one');
  await waitFor(() => expect(toasts).toHaveLength(1));
  expect(onChanged).not.toHaveBeenCalled();
  expect(answers).toHaveBeenLastCalledWith('reject', guess.id, { invoiceId: invoice.id });
  expect(confirmDialog).not.toHaveBeenCalled();

  vi.mocked(confirmDialog).mockResolvedValueOnce(false);
  await findAndPress('Confirm');
  await waitFor(() => expect(isOff('Confirm')).toBe(false));
  expect(answers).toHaveBeenCalledTimes(2);

  // Refused, then accepted: the dialog's default answer is yes, so the same confirmation is sent
  // again with `overrideDuplicate`, and `remember` has to survive the second sending.
  answers.mockResolvedValueOnce(refused('bank_feed_possible_duplicate')).mockResolvedValueOnce(ok(after));
  press('Confirm');
  await screen.findByText('Confirmed by you');
  expect(answers).toHaveBeenLastCalledWith('confirm', guess.id, {
    invoiceId: invoice.id,
    remember: true,
    overrideDuplicate: true,
  });
  expect(toasts.at(-1)).toBe('Marked paid.');
});

test('a notice’s Undo asks once, whatever the owner says, and its payment stays on top', async () => {
  loads.mockResolvedValue(ok(after));
  vi.mocked(confirmDialog).mockResolvedValue(false);
  const change = open({ focus: `undo:${guess.id}`, matchedAsDetails: true });
  await screen.findByText('Payment from your notice');
  // Without the focus, the matched card moves into the closed fold and its text leaves the screen.
  // Bringing the same focus back must show the card on top again without a second question.
  change({ focus: undefined, reloadKey: 1 });
  await waitFor(() => expect(screen.queryByText('Confirmed by you')).toBeNull());
  change({ focus: `undo:${guess.id}` });
  await screen.findByText('Payment from your notice');
  expect(confirmDialog).toHaveBeenCalledOnce();
  expect(answers).not.toHaveBeenCalled();

  // The card's own Undo button asks anew, whatever was answered to the notice.
  vi.mocked(confirmDialog).mockResolvedValue(true);
  answers.mockResolvedValueOnce(ok(before));
  press('Undo');
  await screen.findByText('Looks like Kim Hale · #601');
  expect(answers.mock.calls).toEqual([['undo', guess.id, undefined]]);
  expect(onChanged).toHaveBeenCalledOnce();
});

test('a notice’s Undo isn’t asked again when the feed is opened later, with the payment matched anew', async () => {
  // An id of its own, because what was asked is remembered beyond the life of the component: an id
  // asked about in an earlier test would bring no dialog here.
  loads.mockResolvedValue(ok(aLiveFeed([{ ...confirmed, id: 'noticed' }], [paid])));
  open({ focus: 'undo:noticed' });
  await waitFor(() => expect(confirmDialog).toHaveBeenCalledOnce());
  cleanup();
  open({ focus: 'undo:noticed' });
  await screen.findByText('Payment from your notice');
  expect(confirmDialog).toHaveBeenCalledOnce();
});

test('a notice of a payment that came while the feed was open shows it, and never calls it gone', async () => {
  loads.mockResolvedValueOnce(ok(aLiveFeed([], [])));
  const change = open();
  await screen.findByText('YOUR BANK FEED');
  // The new focus starts a load. While that is under way the feed can't know whether the payment
  // exists, so the message that it is gone has to wait.
  const fresh = later();
  loads.mockReturnValueOnce(fresh.promise);
  change({ focus: guess.id });
  expect(screen.queryByText(/no longer in the feed/)).toBeNull();
  await fresh.come(ok(after));
  screen.getByText('Payment from your notice');
});

test('what the bank reported while the app was away shows on the return, also if a first try fails', async () => {
  // The opening load is empty, the first return is refused and the second gets the default feed
  // with the guess. After the refusal the old feed stays on the screen instead of the error.
  loads.mockResolvedValueOnce(ok(aLiveFeed([], []))).mockResolvedValueOnce(refused());
  open();
  await screen.findByText('YOUR BANK FEED');
  await act(async () => resumeEvents._emit('return'));
  screen.getByText('YOUR BANK FEED');
  await act(async () => resumeEvents._emit('return'));
  await screen.findByText('Looks like Kim Hale · #601');
});

test('a match that can’t be undone here offers no Undo, not from its notice either', async () => {
  loads.mockResolvedValue(ok(aLiveFeed([{ ...confirmed, undoable: false }], [paid])));
  open({ focus: `undo:${guess.id}` });
  await screen.findByText('Payment from your notice');
  expect(screen.queryByRole('button', { name: 'Undo' })).toBeNull();
  expect(confirmDialog).not.toHaveBeenCalled();
});

test('each line stands once, under what it needs', async () => {
  // The reversed line counts as matched in the summary, yet isn't repeated under the matched
  // heading. As it is the one match here, that heading is absent.
  const reversed = aFeedLine({ ...confirmed, id: 'reversed', description: 'TAKEN BACK', reason: 'reversed' });
  const old = aFeedLine({ id: 'old', description: 'OLD ONE', historic: true });
  const older = aFeedLine({ id: 'older', description: 'OLDER ONE', historic: true });
  const spent = aFeedLine({
    description: 'FUEL',
    amountCents: -1250,
    date: '2026-03-02',
    action: 'ignored',
    reason: 'debit',
  });
  loads.mockResolvedValue(ok(aLiveFeed([reversed, old, older, spent], [paid], { autoUnseen: 1 })));
  const change = open({ focus: 'gone' });
  await screen.findByText('This bank payment changed or is no longer in the feed.');
  screen.getByText('1 matched for you');
  screen.getByText('1 payment matched automatically since you last looked');
  screen.getByText('THE BANK REVERSED THESE');
  within(screen.getByRole('group', { name: 'TAKEN BACK' })).getByRole('button', { name: 'Undo' });
  expect(screen.queryByText('MATCHED FOR YOU')).toBeNull();
  // Found by waiting, as the group of other payments renders deferred.
  within(await screen.findByRole('group', { name: 'FUEL' })).getByText('−$12.50');
  expect(screen.queryByText('OLD ONE')).toBeNull();

  // Focusing an earlier payment opens the fold, lifts that card to the top and leaves the other
  // inside. The label still says 2, since it counts the lifted one.
  change({ focus: 'old' });
  expect(button('Show 2 earlier payments').getAttribute('aria-expanded')).toBe('true');
  expect(screen.getAllByRole('group').map((card) => card.getAttribute('aria-label'))).toEqual([
    'OLD ONE',
    'TAKEN BACK',
    'OLDER ONE',
    'FUEL',
  ]);
});

test('no payment that repeats the number of a paid invoice is said to fit no unpaid one', async () => {
  const repeated = aFeedLine({ ...guess, action: 'review', reason: 'already_paid', invoiceIds: [] });
  loads.mockResolvedValue(ok(aLiveFeed([repeated], [invoice])));
  open();
  await screen.findByText('Mentions an invoice that’s already paid');
  expect(screen.queryByText('No unpaid invoice fits this payment.')).toBeNull();
});

test('a load that fails or takes too long can be tried again, and a late answer is shown all the same', async () => {
  loads.mockResolvedValueOnce(refused());
  open();
  await screen.findByText(/^Couldn’t load your bank feed/);
  // Switched on after the first `findBy`, whose waiting needs the real clock. From here the test
  // uses `getBy` and moves time itself.
  vi.useFakeTimers();
  const slow = later();
  loads.mockReturnValueOnce(slow.promise);
  press('Retry');
  screen.getByText('Loading your bank feed…');
  // Running out of time changes the text but doesn't give up the load, so the slow answer still
  // replaces the error.
  act(() => void vi.advanceTimersByTime(LOADING_FALLBACK_MS));
  screen.getByText(/^Couldn’t load your bank feed/);
  await slow.come(ok(before));
  screen.getByText('Looks like Kim Hale · #601');
});
