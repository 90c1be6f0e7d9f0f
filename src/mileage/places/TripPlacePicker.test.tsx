/*
 * Renders the picker with two clients and a home address, and reads its rows as plain text in the
 * order shown. Address searches go to a test backend that can cut or refuse single requests, so
 * the tests see both the normal path and what is left when a lookup fails.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { signInApp } from '../../../tests/support/app';
import { freshBackend } from '../../../tests/support/backend';
import '../../../tests/support/screens';
import { findAndPress, press } from '../../../tests/support/taps';
import { TripPlacePicker } from './TripPlacePicker';

const backend = freshBackend();
const onPick = vi.fn();
const home = { label: '5 Home Road, Bexley NSW 2207', point: { lat: -33.95, lng: 151.1 } };
const place = { lat: -33.9, lng: 151.17 };
const clients = [
  { id: '1', name: 'Zoe Hill', address_text: null, lat: null, lng: null },
  { id: '2', name: 'ada Fern ', address_text: '12 Hill Road, Ayr', ...place },
];

beforeEach(async () => {
  await signInApp(backend, 'owner');
  backend.faults.reset();
  onPick.mockClear();
  render(<TripPlacePicker clients={clients} home={home} bias={home.point} onPick={onPick} />);
});
afterEach(cleanup);

const search = (value: string) => fireEvent.change(screen.getByRole('textbox'), { target: { value } });
/**
 * Icons are rendered as private-use characters, which would otherwise end up in the row texts.
 */
const ICONS = /[\uE000-\uF8FF]/g;
const rows = () => screen.queryAllByRole('button').map(({ textContent }) => textContent?.replace(ICONS, ''));
/**
 * Title and hint follow each other without a space because `textContent` joins them as they are.
 */
const typed = (text: string) => `Use "${text}"Just a label: you type the distance`;
const HOME = 'Home5 Home Rd, Bexley';
const searches = () => backend.faults.requests({ path: /autocomplete/ });

test('home and the clients by name, then what fits the typed text best', () => {
  // The order ignores case: by character code, "Zoe" would come before "ada".
  expect(rows()).toEqual([HOME, 'ada Fern 12 Hill Rd, Ayr', 'Zoe Hill']);
  search('bex');
  expect(rows()).toEqual([HOME, typed('bex')]);
  search('HILL');
  // Ada Fern isn't listed, although her address contains "Hill".
  expect(rows()).toEqual(['Zoe Hill', typed('HILL')]);
  search(' xx ');
  // Two letters are enough for the row with the typed text but too few for an address search,
  // which needs three.
  expect(rows()).toEqual([typed('xx')]);
  screen.getByText('No matches found');
  press(/^.?Use/);
  expect(onPick).toHaveBeenLastCalledWith({ label: 'xx', point: null });

  search('ada');
  press(/ada Fern/);
  // The label keeps the whole address. Only the row shows it shortened.
  expect(onPick).toHaveBeenLastCalledWith({
    label: 'ada Fern, 12 Hill Road, Ayr',
    point: place,
    clientName: 'ada Fern',
  });
});

test('a pause in typing brings addresses, and one whose place isn’t told is a mere label', async () => {
  // Each change cancels the timer of the one before, so only "12 wat" is sent.
  for (const text of ['12', '12 w', '12 wa', '12 wat']) search(text);
  await screen.findByText('Addresses');
  expect(searches()).toHaveLength(1);

  // With the details cut off, the pick falls back to the suggestion's own text, which still ends
  // in the country.
  backend.faults.next({ path: /details/ }, 'cut');
  await findAndPress(/Enmore/);
  await waitFor(() =>
    expect(onPick).toHaveBeenLastCalledWith({
      label: '12 Wattle St, Enmore NSW 2042, Australia',
      point: null,
    }),
  );
  await findAndPress(/Enmore/);
  await waitFor(() =>
    expect(onPick).toHaveBeenLastCalledWith({
      label: '12 Wattle St, Enmore NSW 2042',
      point: { lat: -33.9035, lng: 151.16994 },
    }),
  );
});

test('a refused search leaves the typed text', async () => {
  // The refusal comes with HTTP status 200 and can be told only from the body.
  backend.faults.next({ path: /autocomplete/ }, { status: 200, body: { status: 'OVER_QUERY_LIMIT' } });
  search('12 wat');
  await screen.findByText('No matches found');
  expect(searches()).toHaveLength(1);
});
