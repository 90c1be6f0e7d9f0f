import { NavigationContainer } from '@react-navigation/native';
import { createNativeStackNavigator } from '@react-navigation/native-stack';
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { MenuProvider } from '@/app/menu/menu';
import type { Routes } from '@/app/navigation/routes';
import { setCachedCountry, setCachedRole, setCachedTzid } from '@/core/identity';
import { resumeEvents } from '@/core/session';
import { files } from '@/platform/files';
import { shareFile } from '@/platform/share';
import { freshBackend } from '../../tests/support/backend';
import { setClock } from '../../tests/support/clock';
import { freshPhone } from '../../tests/support/freshPhone';
import { people } from '../../tests/support/people';
import { phoneFrame } from '../../tests/support/phoneFrame';
import { aJob, anExpense, anInvoice } from '../../tests/support/records';
import '../../tests/support/screens';
import { findAndPress, isOff, press } from '../../tests/support/taps';
import { TaxScreen } from './TaxScreen';

vi.mock('@/platform/share', () => ({ shareFile: vi.fn(async () => 'shared') }));

const backend = freshBackend();
freshPhone(backend);
const sql = (text: string, values?: unknown[]) => backend.regions.AU.db.query(text, values);
const profile = { path: '/rest/v1/profiles' };

async function businessIn(country: string, tzid: string) {
  await sql('update profiles set country = $2, tzid = $3, is_gst_registered = true where id = $1', [
    people.owner.id,
    country,
    tzid,
  ]);
  setCachedCountry(country);
  setCachedTzid(tzid);
}

beforeEach(async () => {
  // A truncate could deadlock: the last test's screen may still be reading.
  await sql('delete from expenses; delete from jobs; delete from invoices');
  setClock('2026-11-20T09:00[Australia/Sydney]');
  setCachedRole('admin');
  vi.mocked(shareFile).mockClear();
  const paid = { status: 'completed', payment_status: 'paid', paid_at: '2026-11-05T02:00:00Z' } as const;
  await backend.insert('jobs', [aJob({ price: 132, ...paid })]);
  await backend.insert('expenses', [
    anExpense({ amount: 66, gst_included: true, gst_code: null, date_incurred: '2026-11-06' }),
  ]);
});
afterEach(cleanup);

const Stack = createNativeStackNavigator<Routes>();

function open() {
  render(
    <SafeAreaProvider initialMetrics={phoneFrame}>
      <MenuProvider>
        <NavigationContainer>
          <Stack.Navigator screenOptions={{ headerShown: false }}>
            <Stack.Screen name="Tax" component={TaxScreen} />
          </Stack.Navigator>
        </NavigationContainer>
      </MenuProvider>
    </SafeAreaProvider>,
  );
}

/** The amounts from the net profit on, with their labels. */
async function lastFigures(): Promise<(string | undefined | null)[][]> {
  const label = await screen.findByText('Net profit (before income tax)');
  const rows = [...label.parentElement!.parentElement!.children];
  return rows
    .slice(rows.indexOf(label.parentElement!))
    .map((row) => [...row.children].map(({ textContent }) => textContent));
}

test.each([
  ['AU', 'Australia/Sydney', [['Net profit (before income tax)', '$60.00']]],
  [
    'GB',
    'Europe/London',
    [
      ['Net profit (before income tax)', '£55.00'],
      ['VAT COLLECTED', '£22.00'],
      ['VAT PAID ON PURCHASES', '£11.00'],
      ['NET VAT PAYABLE', '£11.00'],
    ],
  ],
])('the tax of a registered business in %s', async (country, tzid, figures) => {
  await businessIn(country, tzid);
  open();
  expect(await lastFigures()).toEqual(figures);
  screen.getByText('Card fees (Tavrel payments)');
  screen.getByText(country === 'AU' ? '$0.00' : '£0.00');
});

test('a registered business in the US owes all sales tax that it collected', async () => {
  await businessIn('US', 'America/Denver');
  await sql('update profiles set custom_tax_rate = 10 where id = $1', [people.owner.id]);
  open();
  const figures = await lastFigures();
  await sql('update profiles set custom_tax_rate = null where id = $1', [people.owner.id]);
  expect(figures.slice(1)).toEqual([
    ['Sales Tax COLLECTED', '$12.00'],
    ['NET Sales Tax PAYABLE', '$12.00'],
  ]);
});

test('who gave the GST registration up still finds the BAS of a period with GST on its invoices', async () => {
  await businessIn('AU', 'Australia/Sydney');
  await sql('update profiles set is_gst_registered = false where id = $1', [people.owner.id]);
  const paid = { status: 'paid', paid_at: '2026-11-05T02:00:00Z' } as const;
  await backend.insert('invoices', [anInvoice({ ...paid, total_amount: 110, gst_amount: 10 })]);
  open();
  await screen.findByText('1A GST on sales');
});

test('dates that were typed without a signal load once there is one', async () => {
  await businessIn('AU', 'Australia/Sydney');
  backend.faults.next(profile, 'cut', { times: Infinity });
  open();
  await screen.findByText(/^Couldn't load the full report/);
  press(/^Period/);
  (await screen.findByRole('radio', { name: 'Custom dates' })).click();
  const type = async (label: string, value: string) =>
    fireEvent.change(await screen.findByLabelText(label), { target: { value } });
  await type('First date', '2026-11-01');
  await type('Last date', '2026-11-3');
  screen.getByText('Enter two dates in YYYY-MM-DD order.');
  await type('Last date', '2026-11-30');
  expect(screen.queryByText('Enter two dates in YYYY-MM-DD order.')).toBeNull();

  await screen.findByRole('button', { name: /Retry$/ });
  backend.faults.reset();
  press(/Retry$/);
  await screen.findByText('GST COLLECTED');
  await type('Last date', '2026-10-30');
  await waitFor(() => expect(screen.queryByLabelText('Loading')).toBeNull());
  expect([isOff('Export'), screen.queryByText('GST COLLECTED')]).toEqual([true, null]);
  screen.getByRole('button', { name: 'Period: Custom dates · 1 Nov 2026 – 30 Nov 2026' });
});

test('a period that doesn’t load is named with its own days', async () => {
  await businessIn('AU', 'Australia/Sydney');
  open();
  await screen.findByText('GST COLLECTED');
  backend.faults.next({ path: '/rest/v1/invoices' }, 'cut', { times: Infinity });
  press(/^Period/);
  (await screen.findByRole('radio', { name: 'Quarter 2' })).click();
  await screen.findByRole('button', { name: /Retry$/ });
  screen.getByRole('button', { name: 'Period: Quarter 2 · 1 Oct 2026 – 31 Dec 2026' });
});

test('whoever comes back to the report in the next financial year gets that year', async () => {
  await businessIn('AU', 'Australia/Sydney');
  setClock('2027-06-30T23:59[Australia/Sydney]');
  open();
  await screen.findByText('GST COLLECTED');
  vi.setSystemTime('2027-06-30T14:01Z'); // after midnight in Sydney
  await act(async () => void document.dispatchEvent(new Event('visibilitychange')));
  await screen.findByRole('button', { name: 'Period: This year · 1 July 2027 – 30 June 2028' });
  await waitFor(() => expect(isOff('Export')).toBe(false));
});

test('money that came in while the phone lay in a pocket is in the figures and in the files', async () => {
  await businessIn('AU', 'Australia/Sydney');
  open();
  expect(await lastFigures()).toEqual([['Net profit (before income tax)', '$60.00']]);
  const gst = async () => (await screen.findByText('GST COLLECTED')).parentElement!.textContent;
  expect(await gst()).toContain('$12.00');

  const paid = { status: 'completed', payment_status: 'paid', paid_at: '2026-11-19T02:00:00Z' } as const;
  await backend.insert('jobs', [aJob({ price: 220, ...paid })]);
  act(() => resumeEvents._emit('return'));
  await waitFor(async () => {
    expect(await lastFigures()).toEqual([['Net profit (before income tax)', '$260.00']]);
    expect(await gst()).toContain('$32.00');
  });
  await findAndPress('Export');
  (await screen.findAllByRole('button', { name: 'Income' })).at(-1)!.click();
  await waitFor(() => expect(shareFile).toHaveBeenCalled());
  expect(await files.read(vi.mocked(shareFile).mock.lastCall![0] as 'documents/x')).toContain('220.00');
});

test('who comes back to the app without a signal keeps all figures, also after another try', async () => {
  await businessIn('AU', 'Australia/Sydney');
  open();
  await screen.findByText('GST COLLECTED');
  await screen.findByText('1A GST on sales');
  backend.faults.next({}, 'cut', { times: Infinity });
  act(() => resumeEvents._emit('return'));
  await screen.findByRole('button', { name: /Retry$/ });
  const before = backend.faults.requests(profile).length;
  press(/Retry$/);
  await waitFor(() => expect(backend.faults.requests(profile).length).toBeGreaterThan(before));
  for (const figure of ['GST COLLECTED', '1A GST on sales']) screen.getByText(figure);
  expect(isOff('Export')).toBe(false);
});

test('each file says when refunds may be missing', async () => {
  await businessIn('AU', 'Australia/Sydney');
  const body = { code: 'PGRST205', message: "Could not find the table 'public.invoice_refunds'" };
  backend.faults.next({ path: '/rest/v1/invoice_refunds' }, { status: 404, body });
  open();
  await screen.findByText(/^REFUND LEDGER UNAVAILABLE/);
  for (const [kind, cells] of Object.entries({ Income: 11, Expenses: 10 })) {
    await findAndPress('Export');
    (await screen.findAllByRole('button', { name: kind })).at(-1)!.click();
    const name = `documents/Tavrel-${kind.toLowerCase()}-Field___Daughters-2026-07-01-2027-06-30.csv`;
    await waitFor(() => expect(vi.mocked(shareFile).mock.lastCall?.[0]).toBe(name));
    const [header, ...lines] = (await files.read(name as 'documents/x')).trimEnd().split('\n');
    expect(header!.split(',')).toHaveLength(cells);
    expect(lines.at(-1)).toMatch(new RegExp(`^"REPORT WARNING","[^"]*"${','.repeat(cells - 2)}$`));
  }
});
