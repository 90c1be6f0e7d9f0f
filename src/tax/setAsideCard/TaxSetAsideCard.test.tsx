import { act, cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend';
import { setClock } from '../../../tests/support/clock';
import { freshPhone } from '../../../tests/support/freshPhone';
import { people } from '../../../tests/support/people';
import { phone as pushPhone } from '../../../tests/support/pushPhone';
import { aJob } from '../../../tests/support/records';
import '../../../tests/support/screens';
import { button, findAndPress, isOff, press } from '../../../tests/support/taps';
import { TaxSetAsideCard } from './TaxSetAsideCard';

vi.mock('@/platform/push', () => import('../../../tests/support/pushPhone.ts'));

const backend = freshBackend();
const phone = freshPhone(backend);
const businessId = people.owner.id;
const sql = (text: string, values?: unknown[]) => backend.regions.AU.db.query(text, values);

async function businessIn(country: string, zone: string) {
  await sql('update profiles set country = $2, tzid = $3, is_gst_registered = true where id = $1', [
    businessId,
    country,
    zone,
  ]);
}

beforeEach(async () => {
  setClock('2026-11-20T09:00[Australia/Sydney]');
  // A truncate could deadlock: the last test's screen may still be reading.
  await sql(
    'delete from tax_set_aside_settings; delete from time_entries; delete from jobs; delete from invoices; delete from expenses',
  );
  await businessIn('AU', 'Australia/Sydney');
  pushPhone.reset();
});
afterEach(cleanup);

const choose = (pct: number) => backend.insert('tax_set_aside_settings', [{ business_id: businessId, pct }]);
const earn = (price: number) =>
  backend.insert('jobs', [
    aJob({ price, status: 'completed', payment_status: 'paid', paid_at: '2026-10-05T00:00:00Z' }),
  ]);
const field = () => screen.getByRole<HTMLInputElement>('textbox', { name: 'Your set-aside %' });
const amountsOf = (label: string) =>
  screen.queryAllByText(label).map((text) => text.nextSibling?.textContent);

test('the owner chooses a share, and sees what it comes to', async () => {
  await earn(1358.02); // 1,234.56 without its GST
  render(<TaxSetAsideCard visible />);
  await findAndPress(/^Tax set-aside: choose your %/);
  await waitFor(() => expect(screen.getAllByText(/^Profit so far \(/)).toHaveLength(2));
  expect(isOff('Raise the percentage')).toBe(true);
  expect(screen.queryByText(/^Set-aside at your/)).toBeNull();

  fireEvent.change(field(), { target: { value: '2x5' } });
  expect(field().value).toBe('25');
  press('Save');
  await waitFor(() => expect(amountsOf('Set-aside at your 25%')).toEqual(['$308.64', '$308.64']));
  screen.getByText('2 Mar 2027');
  screen.getByText("28 Feb 2027 isn't a business day, so the official date moves to 2 Mar 2027.");

  fireEvent.change(field(), { target: { value: '61' } });
  press('Save');
  screen.getByText('Choose a whole number from 0 to 60.');
  expect(field().value).toBe('61');
  press('Raise the percentage');
  expect(field().value).toBe('26');
  expect(screen.queryByText(/^Choose a whole number/)).toBeNull();
  press('Close');
  button(/^Tax set-aside at your 26% · next official date 2 Mar/);
  await waitFor(async () =>
    expect((await sql('select pct from tax_set_aside_settings')).rows).toEqual([{ pct: '26' }]),
  );
});

test('a share that loads does not replace what is being typed', async () => {
  await choose(20);
  render(<TaxSetAsideCard visible />);
  await screen.findByRole('button', { name: /^Tax set-aside at your 20%/ });
  await sql('update tax_set_aside_settings set pct = 40');
  const settings = { method: 'GET', path: '/rest/v1/tax_set_aside_settings' };
  const load = backend.faults.next(settings, 'late-answer');
  press(/^Tax set-aside at your 20%/);
  fireEvent.change(field(), { target: { value: '3' } });
  load.release();
  await waitFor(() => expect(amountsOf('Set-aside at your 40%')).toHaveLength(2));
  expect(field().value).toBe('3');
});

test('a loss needs nothing set aside, and Britain has the tax year alone', async () => {
  await businessIn('GB', 'Europe/London');
  await choose(0);
  render(<TaxSetAsideCard visible />);
  await findAndPress(/^Tax set-aside at your 0% · next official date 31 Jan/);
  await screen.findByText('Profit so far is zero or less, so 0% of it is 0.');
  expect(amountsOf('Set-aside at your 0%')).toEqual(['£0.00']);
  screen.getByText('6 Apr 2026 – 19 Nov 2026');
  expect(screen.queryByText(/this payment period/i)).toBeNull();
  screen.getByText(/^31 Jan 2027 is a weekend, so a bank transfer must reach HMRC by 29 Jan 2027/);
  press('Lower the percentage');
  expect(field().value).toBe('0');
});

test('the profit stands beside the warning that a worker has no pay rate', async () => {
  await earn(1100);
  await choose(25);
  await sql('update business_members set hourly_rate = null where user_id = $1', [people.crew.id]);
  const shift = { business_id: businessId, user_id: people.crew.id, scheduled_date: '2026-10-05' };
  const times = { clock_in: '2026-10-04T21:00:00Z', clock_out: '2026-10-05T05:00:00Z' };
  await backend.insert('time_entries', [{ ...shift, ...times }]);
  render(<TaxSetAsideCard visible />);
  await findAndPress(/^Tax set-aside at your 25%/);
  await waitFor(() => expect(amountsOf('Set-aside at your 25%')).toEqual(['$250.00', '$250.00']));
  expect(screen.getAllByText(/^1 crew member worked with no pay rate set/)).toHaveLength(2);
});

test('the office sees the owner’s share, but not how to change it', async () => {
  await phone.signIn('office');
  render(<TaxSetAsideCard visible />);
  await findAndPress(/^Tax set-aside/);
  await screen.findByText("The business owner hasn't chosen a set-aside % yet.");
  expect(screen.queryByRole('textbox')).toBeNull();
});

test('reminders need the phone’s permission', async () => {
  pushPhone.permission = 'refused for good';
  render(<TaxSetAsideCard visible />);
  await findAndPress(/^Tax set-aside: choose/);
  const reminders = () => screen.getByRole('switch', { name: 'Remind me' });
  await waitFor(() => expect(screen.getAllByText(/^Profit so far \(/)).toHaveLength(2));
  act(() => reminders().click());
  await screen.findByText(/^Notifications are off for Tavrel/);
  expect(reminders().getAttribute('aria-checked')).toBe('false');
});

test('without a signal a tap tries again, and failed figures can be loaded anew', async () => {
  backend.faults.next({ path: '/rest/v1/profiles' }, { status: 500, body: {} });
  render(<TaxSetAsideCard visible />);
  await findAndPress("Couldn't load your tax set-aside. Tap to try again.");
  await screen.findByRole('button', { name: /^Tax set-aside: choose/ });
  const expenses = backend.faults.next(
    { path: '/rest/v1/expenses' },
    { status: 500, body: {} },
    { times: Infinity },
  );
  press(/^Tax set-aside: choose/);
  await screen.findByText(/^Couldn't load the figures/);
  expenses.release();
  press(/^Couldn't load the figures/);
  await waitFor(() => expect(screen.getAllByText(/^Profit so far \(/)).toHaveLength(2));
});

test('opened before anything has loaded, the sheet claims nothing, and a tap loads again', async () => {
  const profile = { path: '/rest/v1/profiles' };
  const first = backend.faults.next(profile, 'late-answer');
  render(<TaxSetAsideCard visible />);
  await waitFor(() => expect(backend.faults.requests(profile)).toHaveLength(1));
  backend.faults.next(profile, { status: 500, body: {} });
  press('Tax set-aside');
  const sheet = within(screen.getByRole('dialog'));
  const failure = await sheet.findByText("Couldn't load your tax set-aside. Tap to try again.");
  expect(sheet.queryByText(/^The business owner hasn't chosen/)).toBeNull();
  expect(sheet.queryByRole('switch')).toBeNull();

  first.release();
  fireEvent.click(failure);
  await waitFor(() => expect(sheet.getAllByText(/^Profit so far \(/)).toHaveLength(2));
  expect(field().value).toBe('');
});
