import { cleanup, fireEvent, screen, waitFor, within } from '@testing-library/react';
import type { SwipeableProps } from 'react-native-gesture-handler/ReanimatedSwipeable';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setCachedCountry, setCachedRole, setCachedTzid } from '@/core/identity';
import { HOME_KEYS } from '@/core/offline/caches';
import { files } from '@/platform/files';
import { shareFile } from '@/platform/share';
import { storage } from '@/platform/storage';
import { freshBackend } from '../../tests/support/backend';
import { setOnline } from '../../tests/support/network';
import { freshPhone } from '../../tests/support/freshPhone';
import { people } from '../../tests/support/people';
import { anExpense } from '../../tests/support/records';
import { openRoutes, Stack } from '../../tests/support/routes';
import '../../tests/support/screens';
import { findAndPress, press } from '../../tests/support/taps';
import { ExpensesScreen } from './ExpensesScreen';
import { pendingExpenseReviewActions, queueExpenseReviewAction } from './reviewQueue';

vi.mock('@/platform/share', () => ({ shareFile: vi.fn(async () => 'shared') }));
// Rows can't be swiped without a layout. Here every row is open.
vi.mock('react-native-gesture-handler/ReanimatedSwipeable', () => ({
  default: ({ children, renderRightActions }: SwipeableProps) => [
    <div key="card">{children}</div>,
    <div key="action">{renderRightActions!({ value: 1 } as never, null!, null!)}</div>,
  ],
}));

const backend = freshBackend();
const phone = freshPhone(backend);
const { owner } = people;
const sql = async (text: string, ...values: unknown[]) =>
  (await backend.regions.AU.db.query(text, values)).rows;

const fuel = anExpense({ description: 'Mower fuel', amount: 66, gst_amount: 6, date_incurred: '2026-02-03' });
const plan = anExpense({
  description: 'Phone plan',
  vendor: 'Telstra',
  category: 'phone',
  amount: 55,
  gst_amount: 5,
  date_incurred: '2026-02-02',
});
const held = { description: 'Blade set', category: null, amount: 88, gst_amount: 8, needs_review: true };

beforeEach(async () => {
  await sql('truncate expenses, expense_rules');
  await sql("update profiles set country = 'AU', is_gst_registered = true where id = $1", owner.id);
  await backend.insert('expenses', [plan, fuel]);
  setCachedRole('admin');
  setCachedCountry('AU');
  setCachedTzid(null);
  vi.mocked(shareFile).mockClear();
  setOnline(true);
});
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

function open() {
  openRoutes(<Stack.Screen name="Expenses" component={ExpensesScreen} />);
}

/** As they read, without the icons. */
const rows = () =>
  screen.queryAllByTestId('expense-row').map((row) => row.textContent.replace(/\p{Co}/gu, ''));
const row = (text: string) =>
  within(screen.getAllByTestId('expense-row').find((one) => one.textContent.includes(text))!);
const shows = (...expected: string[]) => waitFor(() => expect(rows()).toEqual(expected));
const totals = (total: string, claimable: string) =>
  waitFor(() => {
    expect(screen.getByText('Total ex GST').parentElement!.textContent).toBe(`Total ex GST${total}`);
    expect(screen.getByText('GST Claimable').parentElement!.textContent).toBe(`GST Claimable${claimable}`);
  });
const stored = async (id: string) =>
  (await sql('select category, needs_review from expenses where id = $1', id))[0];
const changes = { method: 'PATCH', path: '/rest/v1/expenses' };

const FUEL = 'Mower fuel$66.0003/02/2026Fuel for mowers & equipmentGST';
const PLAN = 'Phone planTelstra$55.0002/02/2026Phone & internetGST';

test('a receipt that was mailed from another app is there on coming back', async () => {
  open();
  await shows(FUEL, PLAN);
  await backend.insert('expenses', [anExpense(held)]);
  document.dispatchEvent(new Event('visibilitychange'));
  await screen.findByText('Blade set');
});

test('the list stays where it is when the network returns', async () => {
  open();
  await shows(FUEL, PLAN);
  const [listed] = screen.getAllByTestId('expense-row');
  await backend.insert('expenses', [anExpense(held)]);
  const isOnline = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  window.dispatchEvent(new Event('offline'));
  isOnline.mockRestore();
  window.dispatchEvent(new Event('online'));
  await screen.findByText('Blade set');
  expect(listed!.isConnected).toBe(true);
});

test('an expense that is deleted while the list loads stays away', async () => {
  const reads = { method: 'GET', path: '/rest/v1/expenses' };
  open();
  await shows(FUEL, PLAN);
  const late = backend.faults.next(reads, 'late-answer');
  document.dispatchEvent(new Event('visibilitychange'));
  await waitFor(() => expect(backend.faults.requests(reads)).toHaveLength(2));
  fireEvent.click(screen.getAllByRole('button', { name: 'Delete' })[1]!);
  press('Delete', within(await screen.findByRole('dialog')));
  await waitFor(async () => expect(await stored(plan.id)).toBeUndefined());
  await backend.insert('expenses', [anExpense(held)]);
  late.release();
  await screen.findByText('Blade set');
  expect(rows()).toEqual([FUEL, expect.stringContaining('Blade set')]);
});

test('lists the newest first, in three requests however long', async () => {
  const others = Array.from({ length: 1200 }, (_, i) =>
    anExpense({ amount: 1, gst_amount: 0, description: `${i}` }),
  );
  await backend.insert('expenses', others);
  open();
  await totals('$1,310.00', '$11.00');
  expect(rows().slice(0, 2)).toEqual([FUEL, PLAN]);
  await screen.findByText('Email receipts straight in');
  expect(backend.faults.requests({ path: /^\/rest\// })).toHaveLength(3);
});

test('what a search finds comes first, as the keyboard would hide it below the address for receipts', async () => {
  open();
  const address = () => screen.queryByRole('button', { name: /Email receipts straight in/ });
  await waitFor(() => expect(address()).not.toBeNull());
  const search = (value: string) =>
    fireEvent.change(screen.getByLabelText('Search expenses...'), { target: { value } });
  search('telstra');
  await shows(PLAN);
  expect(address()).toBeNull();
  search('');
  expect(address()).not.toBeNull();
});

test('counts a held receipt once it is accepted, and one part of each e-mail', async () => {
  const parts = [anExpense(held), anExpense({ ...held, description: 'Invoice 7' })];
  await backend.insert('expenses', parts);
  await sql("update expenses set email_id = 'mail-1' where needs_review");
  open();
  await totals('$110.00', '$11.00');
  screen.getByText(/^Check emailed receipts before accepting/);
  expect(row('Blade set').getByText('Not counted')).toBeTruthy();

  fireEvent.click(row('Blade set').getByRole('button', { name: 'Check this · Accept' }));
  await findAndPress('Accept');
  await totals('$190.00', '$19.00');
  fireEvent.click(row('Invoice 7').getByRole('button', { name: 'Check this · Accept' }));
  await findAndPress('Accept');
  await screen.findByText(/^Another part of this email is already counted/);
  expect(await stored(parts[1]!.id)).toMatchObject({ needs_review: true });

  await findAndPress('Export CSV');
  await waitFor(() => expect(shareFile).toHaveBeenCalled());
  const csv = await files.read(vi.mocked(shareFile).mock.lastCall![0]);
  expect(csv).toContain('Blade set,88.00,8.00,80.00');
  expect(csv).not.toContain('Invoice 7');
});

test('a mailed receipt that tells of no tax has that of its category as soon as it is accepted', async () => {
  const untaxed = { gst_included: false, gst_code: null, gst_amount: null };
  await backend.insert('expenses', [anExpense({ ...held, ...untaxed, source: 'email' })]);
  open();
  await totals('$110.00', '$11.00');
  fireEvent.click(row('Blade set').getByRole('button', { name: 'Check this · Accept' }));
  await findAndPress('Accept');
  await totals('$190.00', '$19.00');
  fireEvent.click(row('Blade set').getByRole('button', { name: /Change category/ }));
  await findAndPress(/^Licences/);
  await totals('$198.00', '$11.00');
});

test('an acceptance that had to wait counts as soon as it is sent, along with the next review', async () => {
  const parts = [anExpense(held), anExpense({ ...held, description: 'Invoice 7' })];
  await backend.insert('expenses', parts);
  await sql("update expenses set email_id = 'mail-1' where needs_review");
  open();
  await totals('$110.00', '$11.00');
  const accept = async (text: string) => {
    fireEvent.click(row(text).getByRole('button', { name: 'Check this · Accept' }));
    await findAndPress('Accept');
  };
  backend.faults.next(changes, 'lost-answer');
  await accept('Blade set');
  await waitFor(() => row('Blade set').getByRole('button', { name: 'Check this · Waiting to sync' }));
  await accept('Invoice 7');
  await screen.findByText(/^Another part of this email is already counted/);
  await totals('$190.00', '$19.00');
  expect(row('Invoice 7').getByText('Not counted')).toBeTruthy();
});

test('a category that is chosen offline shows at once, stays, and is sent later', async () => {
  open();
  await shows(FUEL, PLAN);
  setOnline(false);
  fireEvent.click(row('Phone plan').getByRole('button', { name: /Change category/ }));
  await findAndPress(/^Software & subscriptions/);
  await screen.findByText("Saved on this phone. It will sync when you're online.");
  const changed = PLAN.replace('Phone & internet', 'Software & subscriptions');
  await shows(FUEL, changed);
  expect(await stored(plan.id)).toMatchObject({ category: 'phone' });

  cleanup();
  open();
  await shows(FUEL, changed);
  cleanup();
  setOnline(true);
  open();
  await shows(FUEL, changed);
  expect(await stored(plan.id)).toMatchObject({ category: 'software' });
});

test('an earlier choice that got stuck never comes after a later one', async () => {
  open();
  await shows(FUEL, PLAN);
  const stuck = backend.faults.next(changes, 'stall');
  const choose = async (name: RegExp) => {
    fireEvent.click(row('Phone plan').getByRole('button', { name: /Change category/ }));
    await findAndPress(name);
  };
  await choose(/^Travel/);
  await waitFor(() => expect(backend.faults.requests(changes)).toHaveLength(1));
  await choose(/^Advertising/);
  stuck.release();
  await waitFor(async () => expect(await stored(plan.id)).toMatchObject({ category: 'advertising' }));
  expect(rows()[1]).toContain('Advertising');
});

test('a refused category comes back, and a refused deletion brings the expense back', async () => {
  open();
  await shows(FUEL, PLAN);
  await sql('delete from expenses where id = $1', plan.id);
  fireEvent.click(row('Phone plan').getByRole('button', { name: /Change category/ }));
  await findAndPress(/^Uncategorised/);
  await screen.findByText('Could not change the category. Check your connection and try again.');
  await shows(FUEL, PLAN);

  backend.faults.next({ method: 'DELETE', path: '/rest/v1/expenses' }, { status: 500 });
  fireEvent.click(screen.getAllByRole('button', { name: 'Delete' })[1]!);
  await screen.findByText('Delete "Phone plan"?');
  press('Delete', within(screen.getByRole('dialog')));
  await screen.findByText('Could not delete expense. It has been restored.');
  await shows(PLAN, FUEL);
});

const NOT_SENT = 'An expense change could not sync. Review it on the Expenses screen.';

test.each(['a damaged store of reviews', 'a review of an expense that was deleted elsewhere'])(
  '%s is told once, and the list loads all the same',
  async (trouble) => {
    if (trouble.startsWith('a damaged')) await storage.set('tavrel_expense_review_actions_v1', '[{"id":');
    else await queueExpenseReviewAction({ expenseId: anExpense().id, businessId: owner.id, kind: 'accept' });
    open();
    await shows(FUEL, PLAN);
    expect(phone.toasts).toEqual([]); // `openRoutes` shows the toasts instead
    await screen.findByText(NOT_SENT);

    cleanup();
    open();
    await shows(FUEL, PLAN);
    expect(screen.queryByText(NOT_SENT)).toBeNull();
    expect(await pendingExpenseReviewActions(owner.id, owner.id)).toEqual([]);
  },
);

test('keeps the tax in the figures when only the profile can’t be read', async () => {
  const profiles = { method: 'GET', path: '/rest/v1/profiles' };
  await storage.set(
    HOME_KEYS.profile,
    JSON.stringify({ id: owner.id, country: 'AU', is_gst_registered: true, custom_tax_rate: null }),
  );
  backend.faults.next(profiles, { status: 500 });
  open();
  await totals('$110.00', '$11.00');
  await screen.findByText('Email receipts straight in'); // it reads the profile too

  cleanup();
  await storage.remove(HOME_KEYS.profile);
  backend.faults.next(profiles, { status: 500 });
  open();
  await shows(FUEL, PLAN);
  await totals('–', '–');
  press('Export CSV');
  await waitFor(() => expect(shareFile).toHaveBeenCalled());
  expect(await files.read(vi.mocked(shareFile).mock.lastCall![0])).toContain('Mower fuel,66.00,6.00,60.00');
});

test.each([
  ['in the US', 'US', true],
  ['without a registration', 'AU', false],
])('the total has the tax that nobody gives back: %s', async (_case, country, isRegistered) => {
  await sql(
    'update profiles set country = $2, is_gst_registered = $3 where id = $1',
    owner.id,
    country,
    isRegistered,
  );
  setCachedCountry(country);
  open();
  await waitFor(() => expect(screen.getByText('Total').parentElement!.textContent).toBe('Total$121.00'));
});

test.each([
  ['US', 'Total–'],
  ['GB', 'Total ex VAT–'],
])('without a list, the total reads as usual in %s', async (country, total) => {
  setCachedCountry(country);
  backend.faults.next({ method: 'GET', path: '/rest/v1/expenses' }, { status: 500 });
  open();
  await screen.findByText('Could not load expenses');
  expect(screen.getByText(/^Total/).parentElement!.textContent).toBe(total);
});

test('an expense whose saving was never confirmed is listed once its form is closed', async () => {
  open();
  await shows(FUEL, PLAN);
  await findAndPress('Add Expense');
  await findAndPress(/^No receipt/);
  fireEvent.change(await screen.findByLabelText('Describe the expense'), { target: { value: 'Rake' } });
  await findAndPress('Next');
  fireEvent.change(await screen.findByLabelText('How much?'), { target: { value: '22' } });
  await findAndPress('Next');
  await findAndPress('Skip for now');
  await findAndPress('Next');
  backend.faults.next({ method: 'POST', path: '/rest/v1/expenses' }, 'lost-answer');
  await findAndPress('Today — Save');
  await findAndPress('OK');
  await waitFor(() => press('Close')); // the error has a "Close" of its own, until it is gone
  await waitFor(() => expect(rows()[0]).toMatch(/^Rake/));
});

test('a changed expense is listed as saved, where it was, even if the list can’t be loaded again', async () => {
  open();
  await shows(FUEL, PLAN);
  const listed = screen.getAllByTestId('expense-row')[1]!;
  fireEvent.click(row('Phone plan').getByText('Phone plan'));
  await findAndPress('Next');
  fireEvent.change(await screen.findByLabelText('How much?'), { target: { value: '66' } });
  await findAndPress('Next');
  await findAndPress('Skip for now');
  await findAndPress('Next');
  await findAndPress('Save');
  await screen.findByText('Expense Saved!');
  backend.faults.next({ method: 'GET', path: '/rest/v1/expenses' }, { status: 500 });
  press('Done');
  await screen.findByText('Could not load expenses');
  expect(rows()).toEqual([FUEL, PLAN.replace('55', '66')]);
  expect(listed.isConnected).toBe(true);
});

test('without a list it says so, not that there are no expenses', async () => {
  backend.faults.next({ method: 'GET', path: '/rest/v1/expenses' }, { status: 500 });
  open();
  await findAndPress('Retry');
  expect(screen.queryByText('No expenses yet')).toBeNull();
  await shows(FUEL, PLAN);
});

test('an owner without a signal is not told that only owners may add a sender', async () => {
  open();
  const field = await screen.findByLabelText('Add another sender email...');
  fireEvent.change(field, { target: { value: 'shop@green.example' } });
  backend.faults.next({ method: 'PATCH', path: '/rest/v1/profiles' }, 'lost-answer');
  press('Add');
  await screen.findByText(/^No connection/);
});

test('a new sender joins one that another phone has added', async () => {
  const setSenders = (...senders: string[]) =>
    backend.regions.AU.db.query('update profiles set expense_sender_emails = $1 where id = $2', [
      JSON.stringify(senders),
      owner.id,
    ]);
  open();
  const field = await screen.findByLabelText('Add another sender email...');
  await setSenders('books@green.example');
  fireEvent.change(field, { target: { value: 'crew@green.example' } });
  press('Add');
  await screen.findByText('crew@green.example');
  screen.getByText('books@green.example');
  await setSenders();
});

test('a mailed receipt is shown as the text that it is', async () => {
  const text = '<img src=x onerror="alert(1)"><b>Total</b> 22.00';
  const path = `${owner.id}/mail/1.html`;
  const client = await backend.clientFor('owner');
  await client.storage.from('expense-receipts').upload(path, text);
  await backend.insert('expenses', [anExpense({ description: 'Mailed', receipt_url: path })]);
  open();
  await findAndPress('View receipt');
  await screen.findByText(text);
});
