import { act, fireEvent, render, screen, waitFor } from '@testing-library/react';
import type { ComponentProps } from 'react';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { pause } from '@/core/net';
import { findRecentPosition } from '@/platform/position';
import { signInApp } from '../../../tests/support/app.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import { people } from '../../../tests/support/people.ts';
import { findAndPress } from '../../../tests/support/taps.ts';
import { AddressSearchModal } from './AddressSearchModal';

vi.mock('@/platform/position', () => ({ findRecentPosition: vi.fn() }));

const backend = freshBackend();
const HOME = { lat: -33.899, lng: 151.174 };
const SEARCHES = { path: /autocomplete/ };
const DETAILS = { path: /details/ };
const NEAR = 'Enmore NSW 2042, Australia';
const FAR = 'Bendigo VIC 3550, Australia';

beforeEach(async () => {
  await signInApp(backend, 'owner');
  backend.faults.reset();
  vi.mocked(findRecentPosition).mockResolvedValue(null);
});
afterEach(() => vi.unstubAllEnvs());

type Props = Partial<ComponentProps<typeof AddressSearchModal>>;

function open(first: Props = {}) {
  const calls = { onSelect: vi.fn(), onClose: vi.fn() };
  const modal = (props: Props) => (
    <AddressSearchModal visible country="AU" allowManualFallback {...calls} {...first} {...props} />
  );
  const { rerender } = render(modal({}));
  return { ...calls, redraw: (props: Props) => rerender(modal(props)) };
}

const type = (value: string) => fireEvent.change(screen.getByRole('textbox'), { target: { value } });
const places = () => screen.queryAllByText(/Australia/).map((row) => row.textContent);
const asked = (name: string) =>
  backend.faults.requests({ at: 'outside' }).map(({ query }) => new URLSearchParams(query).get(name));
const letAnswersCome = () => act(() => pause(300));

test('one search for a word, nearby first, and the chosen place comes without its country', async () => {
  const { onSelect, onClose, redraw } = open({ biasLocation: HOME });
  for (const text of ['12 w', '12 wa', '12 wat']) type(text);
  await waitFor(() => expect(places()).toEqual([NEAR, FAR]));
  screen.getByText(/Nearby first/);
  redraw({ biasLocation: { ...HOME } });

  await findAndPress(/Enmore/);
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  expect(onSelect.mock.calls).toEqual([
    [{ address: '12 Wattle St, Enmore NSW 2042', lat: -33.9035, lng: 151.16994 }],
  ]);
  expect(asked('input')).toEqual(['12 wat', '12 wat', null]);
  expect(new Set(asked('sessiontoken')).size).toBe(1);
});

test("a point at 0 gives way to the phone's position, which sorts the list when it comes", async () => {
  let tell = (_position: typeof HOME) => {};
  vi.mocked(findRecentPosition).mockReturnValue(new Promise((resolve) => (tell = resolve)));
  open({ biasLocation: { lat: 0, lng: 151 } });
  type('12 wat');
  await waitFor(() => expect(places()).toEqual([FAR, NEAR]));
  expect(screen.queryByText(/Nearby first/)).toBeNull();
  tell(HOME);
  await waitFor(() => expect(places()).toEqual([NEAR, FAR]));
});

test('a slow search gives way to the next, and two letters empty the list', async () => {
  const slow = backend.faults.next(SEARCHES, 'late-answer');
  open();
  type('5 oak');
  await waitFor(() => expect(asked('input')).toHaveLength(1));
  type('12 wat');
  await waitFor(() => expect(places()).toEqual([FAR, NEAR]));
  slow.release();
  await letAnswersCome();
  expect(places()).toEqual([FAR, NEAR]);

  type(' 12 ');
  await waitFor(() => expect(places()).toEqual([]));
  expect(screen.queryByRole('status')).toBeNull();
  expect(asked('input')).toHaveLength(2);
});

test.each([
  ['cut', "Couldn't reach Google"],
  [{ status: 200, body: { status: 'OVER_QUERY_LIMIT' } }, 'Search service unavailable'],
  [{ status: 503, body: { message: 'Service Unavailable' } }, 'Search service unavailable'],
] as const)('one of the two requests fails (%j): it says so, and can try again', async (fault, title) => {
  backend.faults.next(SEARCHES, fault);
  open({ biasLocation: HOME });
  type('12 wat');
  await screen.findByText(title);
  expect(places()).toEqual([]);
  // Small phones have room for one button above the keyboard.
  const keep = screen.getByRole('button', { name: 'Use typed address' });
  const retry = screen.getByRole('button', { name: 'Retry' });
  expect(keep.compareDocumentPosition(retry)).toBe(Node.DOCUMENT_POSITION_FOLLOWING);
  await findAndPress('Retry');
  await waitFor(() => expect(places()).toEqual([NEAR, FAR]));
});

test('the typed text can be kept, where the caller allows it', async () => {
  const { onSelect, redraw } = open({ allowManualFallback: false });
  type(' Lot 4, Back Creek ');
  await screen.findByText('No matches');
  screen.getByText('Try a shorter search.');
  expect(screen.queryByText('Use typed address')).toBeNull();
  redraw({ allowManualFallback: true });
  await findAndPress('Use typed address');
  expect(onSelect).toHaveBeenCalledWith({ address: 'Lot 4, Back Creek', lat: null, lng: null });
});

test("a browser needs our server's key alone", async () => {
  vi.stubEnv('EXPO_PUBLIC_PLACES_KEY', '');
  open({ biasLocation: HOME });
  type('12 wat');
  await waitFor(() => expect(places()).toEqual([NEAR, FAR]));

  const { settings } = backend.regions.AU;
  const key = settings.PLACES_KEY!;
  delete settings.PLACES_KEY;
  type('12 watt');
  await screen.findByText('Address search unavailable');
  settings.PLACES_KEY = key;
});

test('who types in an old client book can search all day, and beyond a day’s work reads of the limit', async () => {
  const { db } = backend.regions.AU;
  const search = (times: number) =>
    db.query(`insert into rate_hits (kind, subject, times) values ('places', $1, $2)`, [
      people.owner.id,
      times,
    ]);
  onTestFinished(() => void db.query('delete from rate_hits'));
  await search(500 * 27); // 500 addresses, at 27 requests each
  open();
  type('12 wat');
  await waitFor(() => expect(places()).toEqual([FAR, NEAR]));
  await search(10_000);
  type('12 watt');
  await screen.findByText(/It works again tomorrow/);
  await findAndPress('Use typed address');
});

test('a place without a position leaves the list standing, and of two taps the newer counts', async () => {
  backend.faults.next(DETAILS, { status: 200, body: { status: 'NOT_FOUND' } });
  const { onSelect } = open();
  type('12 wat');
  await findAndPress(/Bendigo/);
  await screen.findByText('Could not fetch location details.');

  const slow = backend.faults.next(DETAILS, 'late-answer');
  await findAndPress(/Bendigo/);
  await waitFor(() => expect(backend.faults.requests(DETAILS)).toHaveLength(2));
  await findAndPress(/Enmore/);
  await waitFor(() => expect(onSelect).toHaveBeenCalled());
  slow.release();
  await letAnswersCome();
  expect(onSelect.mock.calls).toMatchObject([[{ address: '12 Wattle St, Enmore NSW 2042' }]]);
  expect(screen.queryByRole('alert')).toBeNull();
});

test('an answer that comes after closing does not reach the next opening, which begins anew', async () => {
  const slow = backend.faults.next(DETAILS, 'late-answer');
  const { onSelect, onClose, redraw } = open();
  type('12 wat');
  await findAndPress(/Enmore/);
  redraw({ visible: false });
  redraw({ visible: true });
  expect(screen.getByRole('textbox')).toHaveProperty('value', '');
  expect(places()).toEqual([]);

  slow.release();
  type('5 oak');
  await screen.findByText('5 Oak Rd');
  expect(onSelect).not.toHaveBeenCalled();
  expect(onClose).not.toHaveBeenCalled();
  expect(new Set(asked('sessiontoken')).size).toBe(2);
});
