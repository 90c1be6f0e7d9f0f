import { act, cleanup, render, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { __registerDialogHost, type DialogHost } from '@/core/dialogs';
import { setCachedTzid } from '@/core/identity';
import { pause } from '@/core/net';
import { files } from '@/platform/files';
import { shareFile } from '@/platform/share';
import { freshBackend } from '../../../tests/support/backend';
import { freshPhone } from '../../../tests/support/freshPhone';
import { people } from '../../../tests/support/people';
import { anExpense, anInvoice } from '../../../tests/support/records';
import '../../../tests/support/screens';
import { findAndPress, press } from '../../../tests/support/taps';
import { BasSummaryCard } from './BasSummaryCard';

vi.mock('@/platform/share', () => ({ shareFile: vi.fn(async () => 'shared') }));

const backend = freshBackend();
freshPhone(backend);
const businessId = people.owner.id;
const sql = (text: string, values?: unknown[]) => backend.regions.AU.db.query(text, values);
const answer = vi.fn<DialogHost>();
const report = { path: '/rest/v1/rpc/bas_report' };

beforeEach(async () => {
  // A truncate could deadlock: the last test's screen may still be reading.
  await sql('delete from bas_lodgements; delete from expenses; delete from invoices');
  await sql(`update profiles set country = 'AU', tzid = 'Australia/Sydney', is_gst_registered = true
    where id = '${businessId}'`);
  __registerDialogHost(answer.mockReset().mockResolvedValue(true));
  await backend.insert('invoices', [
    anInvoice({ status: 'paid', paid_at: '2025-08-01T00:00:00Z', total_amount: 138.16, gst_amount: 12.56 }),
  ]);
});
afterEach(cleanup);

const card = (props: Partial<Parameters<typeof BasSummaryCard>[0]> = {}) => (
  <BasSummaryCard
    canLodge
    businessId={businessId}
    country="AU"
    startKey="2025-07-01"
    endKey="2025-09-30"
    {...props}
  />
);

/** What stands beside a field's name. */
const amountOf = (name: string) => screen.getByText(name).nextSibling?.textContent;

test('a quarter is lodged, changes, and is taken back', async () => {
  const { rerender } = render(card());
  await screen.findByText('Cash basis · figures as the form wants them, whole dollars');
  expect(amountOf('1A GST on sales')).toBe('$12exact $12.56');
  expect(amountOf('Net GST · to pay')).toBe('$12exact $12.56');
  expect(screen.queryByText('G11 Non-capital purchases')).toBeNull();

  answer.mockResolvedValueOnce(false);
  press('Mark as lodged');
  await waitFor(() => expect(answer).toHaveBeenCalledOnce());
  expect(answer.mock.calls[0]![0].message).toMatch(/^Period: 1 July 2025 – 30 Sept? 2025\./);
  await findAndPress('Mark as lodged');
  await screen.findByText(/^Lodged .* by the owner$/);
  screen.getByText('No change since lodgement.');

  await backend.insert('expenses', [anExpense({ amount: 220, gst_amount: 20, date_incurred: '2025-08-02' })]);
  await sql(`update bas_lodgements set lodged_at = '2025-10-05T11:00:00Z'`);
  setCachedTzid('Pacific/Kiritimati');
  rerender(card({ revision: 1 }));
  screen.getByText('No change since lodgement.');
  await screen.findByText('Since lodgement: 1B +$20 · Net GST -$20 · G11 +$220');
  screen.getByText('Lodged 6 Oct 2025 by the owner');
  expect(amountOf('Net GST · refund')).toBe('-$8exact -$7.44');

  press('Undo lodged');
  await screen.findByRole('button', { name: 'Mark as lodged' });
});

test('an accountant is offered to take back only what an accountant has marked', async () => {
  const { rerender } = render(card({ isAccountant: true }));
  await findAndPress('Mark as lodged');
  await screen.findByText(/by the owner$/);
  expect(screen.queryByRole('button', { name: 'Undo lodged' })).toBeNull();
  await sql(`update bas_lodgements set lodged_by_kind = 'accountant'`);
  rerender(card({ isAccountant: true, revision: 1 }));
  await screen.findByRole('button', { name: 'Undo lodged' });
});

test('another period never shows the figures of the last one', async () => {
  const { rerender } = render(card({ startKey: '2025-10-01', endKey: '2025-12-31' }));
  await screen.findByText('1A GST on sales');
  const withSales = backend.faults.next(report, 'late-answer');
  rerender(card());
  expect(screen.queryByText('1A GST on sales')).toBeNull();
  await waitFor(() => expect(backend.faults.requests(report)).toHaveLength(2));
  rerender(card({ startKey: '2025-04-01', endKey: '2025-06-30' }));
  await screen.findByText('1A GST on sales');
  withSales.release();
  await act(() => pause(50)); // for the card to get the answer
  expect(amountOf('1A GST on sales')).toBe('$0');
});

test.each([
  ['two years', { startKey: '2023-07-01', endKey: '2025-07-01' }, 'figures'],
  ['a day more', { startKey: '2023-07-01', endKey: '2025-07-02' }, 'note'],
  ['all time', { startKey: null, endKey: null }, 'note'],
  ['another country', { country: 'NZ' }, 'nothing'],
] as const)('a period of %s', async (_case, props, shown) => {
  const { container } = render(card(props));
  if (shown === 'figures') await screen.findByText('1A GST on sales');
  if (shown === 'note') screen.getByText(/^Pick a BAS period/);
  if (shown === 'nothing') expect(container.textContent).toBe('');
});

test('without a signal it says so and loads again; what the backend says is shown', async () => {
  backend.faults.next(report, 'cut');
  render(card());
  await screen.findByText("Couldn't load the BAS. Check your connection and try again.");
  backend.faults.next(report, { status: 400, body: { code: 'P0001', message: 'Closed for maintenance' } });
  press(/Retry$/);
  await screen.findByText('Closed for maintenance');
  press(/Retry$/);
  await screen.findByText('1A GST on sales');
});

test('the end of a period that is not over is a date in words', async () => {
  render(card({ startKey: '2100-07-01', endKey: '2100-09-30' }));
  await screen.findByText(/^This period has not finished yet \(Sep 30, 2100\)/);
});

test('who may not lodge can still export', async () => {
  render(card({ canLodge: false }));
  await findAndPress('Export BAS workpapers (CSV)');
  await waitFor(() => expect(shareFile).toHaveBeenCalled());
  const [path] = vi.mocked(shareFile).mock.calls[0]!;
  expect(path).toBe('documents/Tavrel_BAS_Field___Daughters_2025-07-01_to_2025-09-30.csv');
  expect(await files.read(path)).toContain('\n1A,1A GST on sales,12,12.56\n');
  expect(screen.queryByRole('button', { name: 'Mark as lodged' })).toBeNull();
});
