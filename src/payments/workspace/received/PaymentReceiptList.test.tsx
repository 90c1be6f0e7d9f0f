import { NavigationContainer } from '@react-navigation/native';
import { createNativeStackNavigator } from '@react-navigation/native-stack';
import { render, screen, waitFor, within } from '@testing-library/react';
import type { ComponentProps } from 'react';
import { beforeAll, expect, test, vi } from 'vitest';
import { resumeEvents } from '@/core/session';
import { freshBackend } from '../../../../tests/support/backend.ts';
import { freshPhone } from '../../../../tests/support/freshPhone.ts';
import { aClient, aJob, anInvoice } from '../../../../tests/support/records.ts';
import { findAndPress, press } from '../../../../tests/support/taps.ts';
import { PaymentReceiptList } from './PaymentReceiptList';

const backend = freshBackend();
freshPhone(backend);

const [ada, gil] = [aClient({ name: 'Ada' }), aClient({ name: 'Gil' })];
const invoice = anInvoice({
  client_id: ada.id,
  status: 'paid',
  invoice_number: 2004,
  total_amount: 1200.5,
  paid_at: '2026-03-02T12:00:00Z',
});
const paidJob = (paid_at: string, price: number) =>
  aJob({ client_id: gil.id, status: 'completed', payment_status: 'paid', paid_at, price });
const [sameDay, dayBefore] = [paidJob('2026-03-01T14:00:00Z', 70), paidJob('2026-03-01T12:00:00Z', 200)];

beforeAll(async () => {
  await backend.insert('clients', [ada, gil]);
  await backend.insert('invoices', [invoice]);
  await backend.insert('jobs', [sameDay, dayBefore]);
});

type Props = ComponentProps<typeof PaymentReceiptList>;

const Stack = createNativeStackNavigator();
const onScreen = (props: Props) => (
  <NavigationContainer>
    <Stack.Navigator screenOptions={{ headerShown: false }}>
      <Stack.Screen name="JobHistory">{() => <PaymentReceiptList {...props} />}</Stack.Screen>
    </Stack.Navigator>
  </NavigationContainer>
);

function open(given: Partial<Props> = {}) {
  const props: Props = {
    country: 'AU',
    tzid: 'Australia/Sydney',
    reloadKey: 0,
    hasFeed: false,
    isOwner: true,
    openBank: 0,
    onBankOpened: vi.fn(),
    onAttentionChange: vi.fn(),
    onMatchStatement: vi.fn(),
    onOpenPayouts: null,
    onOpenSample: vi.fn(),
    onOpenInvoice: vi.fn(),
    onOpenClient: vi.fn(),
    ...given,
  };
  const { rerender } = render(onScreen(props));
  return {
    ...props,
    change: (next: Partial<Props>) => rerender(onScreen({ ...props, ...next })),
  };
}

const sheetGone = () => waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());

test('groups by the business’s days, and a failed load can be tried again', async () => {
  backend.faults.next({ path: '/rest/v1/jobs' }, { status: 500, body: {} });
  const { onOpenInvoice } = open();
  await findAndPress('Retry');
  await findAndPress(/Ada.*\$1,200\.50.*Invoice #2004/);
  expect(onOpenInvoice).toHaveBeenCalledWith(invoice.id);
  const days = screen.getAllByRole('heading', { name: /2026/ }).map(({ textContent }) => textContent);
  expect(days).toEqual(['2 Mar 2026', '1 Mar 2026']);
});

test('paid work shows the job as it is now, and never an earlier tap’s late answer', async () => {
  open();
  await screen.findByText('$70.00');
  await backend.regions.AU.db.query(`update jobs set payment_status = 'refunded' where id = $1`, [
    dayBefore.id,
  ]);
  const late = backend.faults.next({ path: '/rest/v1/jobs' }, 'late-answer');
  press(/\$70\.00/);
  await waitFor(() => expect(backend.faults.requests({ path: '/rest/v1/jobs' })).toHaveLength(3));
  press('Close');
  await sheetGone();

  press(/\$200\.00/);
  const sheet = within(await screen.findByRole('dialog'));
  await sheet.findByText('Original payment · refunded');
  late.release();
  sheet.getByText('This payment was recorded on the job without an invoice.');
  await expect(sheet.findByText('Paid', {}, { timeout: 200 })).rejects.toThrow();
});

test.each([
  ['a notice names a bank payment', { focus: 'undo:1' }, { focus: 'undo:2' }],
  ['another screen asks for it', { openBank: 1 }, { openBank: 2 }],
])('the bank sheet opens each time that %s', async (_case, first, second) => {
  const list = open({ hasFeed: true });
  await screen.findByText('$70.00');
  for (const request of [first, second]) {
    list.change(request);
    await screen.findByText('Link your bank to see payments here.');
    press('Close');
    await sheetGone();
  }
  expect(list.onBankOpened).toHaveBeenCalledTimes('openBank' in first ? 2 : 0);
});

test('the office is told that the bank feed is the owner’s', async () => {
  open({ hasFeed: true, isOwner: false, focus: 'undo:1' });
  await screen.findByText('$70.00');
  screen.getByText('Bank matching is currently available to the owner only.');
  expect(screen.queryByText(/^Bank payments/)).toBeNull();
});

test('without news of the bank its payments are not called matched', async () => {
  open({ hasFeed: true });
  await screen.findByRole('button', { name: 'Bank payments' });
});

test('what was paid while the app was away is listed on the return to it', async () => {
  open();
  await screen.findByText('Invoice #2004');
  await backend.insert('invoices', [{ ...invoice, id: anInvoice().id, invoice_number: 2005 }]);
  resumeEvents._emit('return');
  await screen.findByText('Invoice #2005');
});
