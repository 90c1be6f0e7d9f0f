import { act, cleanup, render, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setCachedCountry, setCachedMemberPermissions, setCachedRole, setCachedTzid } from '@/core/identity';
import { files } from '@/platform/files';
import { shareFile } from '@/platform/share';
import { freshBackend } from '../../../tests/support/backend';
import { setClock } from '../../../tests/support/clock';
import { freshPhone } from '../../../tests/support/freshPhone';
import { people } from '../../../tests/support/people';
import { aJob, anExpense } from '../../../tests/support/records';
import '../../../tests/support/screens';
import { button, findAndPress, isOff, press } from '../../../tests/support/taps';
import { getTaxConfig } from '@/i18n/tax';
import { exportIncome, type Snapshot } from './snapshotData';
import { TaxSnapshotModal } from './TaxSnapshotModal';

vi.mock('@/platform/share', () => ({ shareFile: vi.fn(async () => 'shared') }));

const backend = freshBackend();
freshPhone(backend);
const { owner } = people;
const sql = (text: string, values?: unknown[]) => backend.regions.AU.db.query(text, values);

async function businessIn(country: string, zone: string) {
  await sql('update profiles set country = $2, tzid = $3, is_gst_registered = true where id = $1', [
    owner.id,
    country,
    zone,
  ]);
  setCachedCountry(country);
  setCachedTzid(zone);
}

const paidJob = (price: number, day: string) =>
  aJob({
    price,
    status: 'completed',
    payment_status: 'paid',
    completed_at: `${day}T02:00:00Z`,
    paid_at: `${day}T02:00:00Z`,
  });

beforeEach(async () => {
  // A truncate could deadlock: the last test's screen may still be reading.
  await sql('delete from expenses; delete from jobs; delete from invoices');
  setClock('2026-11-20T09:00[Australia/Sydney]');
  setCachedRole('admin');
  vi.mocked(shareFile).mockClear();
});
afterEach(cleanup);

const open = () => render(<TaxSnapshotModal visible onClose={() => {}} />);

/** The amount beside a label. */
const amountOf = (label: string) => screen.getByText(label).nextSibling?.textContent;

test('shows the current quarter, and the last report while another period loads', async () => {
  await businessIn('AU', 'Australia/Sydney');
  await backend.insert('jobs', [paidJob(1650, '2026-10-05'), paidJob(55, '2026-09-05')]);
  await backend.insert('expenses', [anExpense({ amount: 22, gst_amount: 2, date_incurred: '2026-10-06' })]);
  open();
  await screen.findByText('1 Job this period', { exact: false });
  expect(button(/Reporting period/).textContent).toContain('Q2 · 1 Oct 2026 – 31 Dec 2026');
  expect(amountOf('TOTAL INCOME (EX GST)')).toBe('$1,500.00');
  expect(amountOf('GST COLLECTED')).toBe('$150.00');
  expect(amountOf('TOTAL EXPENSES (EX GST)')).toBe('$20.00');
  expect(amountOf('GST PAID ON PURCHASES')).toBe('$2.00');

  const profile = { path: '/rest/v1/profiles' };
  backend.faults.next(profile, { status: 500, body: {} });
  press(/Reporting period/);
  act(() => screen.getByRole('radio', { name: /^Q1/ }).click());
  screen.getByText(/^Showing the last loaded report/);
  expect(isOff('Export income CSV')).toBe(true);
  await screen.findByText('Could not load this report. Retry to see complete figures.');
  expect(amountOf('TOTAL INCOME (EX GST)')).toBe('$1,500.00');

  press(/Retry$/);
  await waitFor(() => expect(amountOf('TOTAL INCOME (EX GST)')).toBe('$50.00'));
  expect(screen.queryByText('EXPENSES')).toBeNull();
  expect(screen.queryByText(/^Showing the last/)).toBeNull();
});

test('a British business gets back more VAT than it collected', async () => {
  await businessIn('GB', 'Europe/London');
  await backend.insert('jobs', [paidJob(120, '2026-11-05')]);
  await backend.insert('expenses', [
    anExpense({ amount: 240, gst_included: true, gst_code: null, date_incurred: '2026-11-06' }),
  ]);
  open();
  await screen.findByText('VAT SUMMARY');
  expect(amountOf('VAT Collected')).toBe('£20.00');
  expect(amountOf('VAT Paid')).toBe('-£40.00');
  expect(amountOf('NET VAT PAYABLE')).toBe('£-20.00');
  screen.getByText('Refund due');
});

test('an American business owes all sales tax that it collected', async () => {
  await businessIn('US', 'America/Denver');
  await sql('update profiles set custom_tax_rate = 10 where id = $1', [owner.id]);
  await backend.insert('jobs', [paidJob(110, '2026-11-05')]);
  open();
  await screen.findByText('TAX SUMMARY');
  expect(amountOf('NET Sales Tax PAYABLE')).toBe('$10.00');
  expect(screen.queryByText('Sales Tax Paid')).toBeNull();
  await sql('update profiles set custom_tax_rate = null where id = $1', [owner.id]);
});

test('the file says when refunds may be missing', async () => {
  await businessIn('AU', 'Australia/Sydney');
  await backend.insert('jobs', [paidJob(110, '2026-10-05')]);
  const body = { code: 'PGRST205', message: "Could not find the table 'public.invoice_refunds'" };
  backend.faults.next({ path: '/rest/v1/invoice_refunds' }, { status: 404, body });
  open();
  await screen.findByText(/^REFUND LEDGER UNAVAILABLE/);
  await findAndPress('Export income CSV');
  await waitFor(() => expect(shareFile).toHaveBeenCalled());
  const [path] = vi.mocked(shareFile).mock.calls[0]!;
  expect(path).toBe('documents/Tavrel_Income_Field___Daughters_2026-10-01_to_2026-12-31.csv');
  expect((await files.read(path)).split('\n').at(-2)).toMatch(
    /^"REPORT WARNING","REFUND LEDGER[^"]*",,,,,,,,,$/,
  );
});

test('a phone that can’t share a file says so', async () => {
  const snapshot = {
    profile: { isRegistered: true, country: 'AU', customTaxRate: null, cfg: getTaxConfig('AU') },
    period: 'all',
    report: { income: { jobRows: [], virtualRows: [] } },
  } as unknown as Snapshot;
  vi.mocked(shareFile).mockResolvedValueOnce('unavailable');
  expect(await exportIncome(snapshot)).toBe('Could not export. Please try again.');
});

test('closes for an office member who may no longer see finances', async () => {
  await businessIn('AU', 'Australia/Sydney');
  setCachedRole('office');
  setCachedMemberPermissions({ canSeePay: false, canSeeFinances: true });
  open();
  await screen.findByText('INCOME');
  act(() => setCachedMemberPermissions({ canSeePay: false, canSeeFinances: false }));
  expect(screen.queryByText('INCOME')).toBeNull();
});
