/*
 * Runs the hook's sheet inside a small host component and checks what the owner sees and what
 * reaches `confirm`. A test describes a payment, its invoices and its feed line, opens the sheet
 * with `openPicker`, taps by role and label, and reads the result through `told`. The `confirm`
 * mock is shared by the tests, so its calls are cleared before each one, and the rendered sheet is
 * removed after it. Amounts are in cents.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { button, isOff, press } from '../../../../tests/support/taps.ts';
import type { LiveFeedTransaction } from '../../../../supabase/functions/_shared/bank/types';
import { getRegion } from '@/core/backend/state';
import { setCachedCountry } from '@/core/identity';
import type { FeedInvoice, FeedPayment } from '../../types';
import { useWhoPaid } from './useWhoPaid';

// With `spy`, the module keeps its real behaviour, and only `getRegion` gets a fixed result below.
vi.mock('@/core/backend/state', { spy: true });

/** For client "kim" by default. The id is the number. */
const invoice = (number: number, amountMinor: number, fields: Partial<FeedInvoice> = {}): FeedInvoice => ({
  id: `${number}`,
  number,
  clientId: 'kim',
  clientName: 'Kim Hale',
  amountMinor,
  faceMinor: amountMinor,
  currency: 'AUD',
  status: 'sent',
  issuedAt: '',
  createdAt: '2026-09-16',
  discountable: true,
  taxed: false,
  unitLines: false,
  ...fields,
});
const ofToby = { clientId: 'toby', clientName: 'Toby Bell' };

interface Case {
  paid: number;
  invoices: FeedInvoice[];
  /**
   * Overrides single fields. A shorter `invoiceIds` narrows what is offered, while all invoices
   * stay open and can still be part of a split.
   */
  payment?: Partial<FeedPayment>;
  /**
   * Without `payerClients` the payer counts as fitting any client.
   */
  line?: Partial<LiveFeedTransaction>;
  isBusy?: boolean;
}

const confirm = vi.fn();

/** Opens the sheet for a payment. It offers the invoices in `payment.invoiceIds`, by default all. */
function openPicker({ paid, invoices, payment, line, isBusy = false }: Case): void {
  const ids = invoices.map(({ id }) => id);
  // Its id must equal that of the feed line below, or the line's `canRemember`, known clients and
  // rejected invoices would have no effect.
  const asked: FeedPayment = {
    id: 'line',
    description: 'TRANSFER',
    amountMinor: paid,
    currency: 'AUD',
    date: '2026-09-20',
    status: 'posted',
    action: 'review',
    reason: 'none',
    invoiceIds: ids,
    differenceKind: null,
    differenceMinor: null,
    ...payment,
  };
  const transactions = [{ id: 'line', canRemember: true, ...line } as LiveFeedTransaction];
  const feed = { transactions, invoices: {}, openInvoiceIds: ids, autoSettle: true, canSettle: true };
  // A hook runs only inside a component, and the sheet it returns has to be rendered to be tapped.
  function Host() {
    const { openPicker: open, sheet } = useWhoPaid({ feed, invoices, isBusy, confirm });
    return (
      <>
        <button onClick={() => open(asked)}>open</button>
        {sheet}
      </>
    );
  }
  render(<Host />);
  fireEvent.click(screen.getByText('open'));
}

/** The arguments of `confirm`, without the payment. */
const told = () => confirm.mock.calls.map(([, ...answer]) => answer);
const choose = (role: 'radio' | 'checkbox' | 'switch', name: RegExp) =>
  fireEvent.click(screen.getByRole(role, { name }));
/**
 * In the order of the rows, not in the order of ticking.
 */
const ticked = () =>
  screen.queryAllByRole('checkbox', { checked: true }).map((row) => row.getAttribute('aria-label'));
/**
 * `queryByText` gives null where `getByText` would throw, so this can also show that a text is
 * absent.
 */
const isShown = (text: string | RegExp) => screen.queryByText(text) !== null;

beforeEach(() => {
  vi.mocked(getRegion).mockReturnValue('AU');
  setCachedCountry('AU');
  // Otherwise `told` would still list the answers of earlier tests.
  confirm.mockClear();
});
afterEach(cleanup);

test.each([
  ['the amount with the card fee', 10402],
  ['the amount without it', 10000],
])('%s pays the invoice in full', (_case, paid) => {
  // 10402 equals `amountMinor` and 10000 equals `faceMinor`, so the gap is 0 both times. The only
  // offer is picked beforehand, which is why Confirm works without a tap on a row.
  openPicker({ paid, invoices: [invoice(601, 10402, { faceMinor: 10000 })] });
  expect(isShown(/over|short/)).toBe(false);
  press('Confirm');
  expect(told()).toEqual([['601', true]]);
});

test('the list opens with what the feed found likeliest', () => {
  // Stored in the opposite order to `invoiceIds`, to show that the list follows the payment. 604
  // is 5000 away from the payment, so the hint about exact amounts stays away.
  const invoices = [invoice(606, 5000, ofToby), invoice(604, 10000)];
  openPicker({ paid: 5000, invoices, payment: { invoiceIds: ['604', '606'] } });
  const names = screen.getAllByRole('radio').map((row) => row.getAttribute('aria-label'));
  expect(names).toMatchObject([expect.stringContaining('604'), expect.stringContaining('606')]);
  expect(isShown(/at this exact amount/)).toBe(false);
});

const MISMATCH = /^This payer is remembered for a different client/;
/**
 * As soon as one client is known, `fitsPayer` turns down the invoices of all others, such as
 * Kim's.
 */
const knownToby = { payerClients: [{ id: 'toby', name: 'Toby Bell' }] };

// What the button for each kind of difference says, or why it is disabled.
test.each<[string, Case, Record<string, string | RegExp>]>([
  [
    'too little',
    { paid: 8000, invoices: [invoice(601, 10000)] },
    {
      'Bank fee, I absorb it': '#601 paid in full ($100.00). $20.00 recorded as a bank fee.',
      Discount: '#601 reduced to $80.00 with a discount line, then paid.',
    },
  ],
  [
    'a half, of which the other may follow',
    { paid: 5000, invoices: [invoice(601, 10000)] },
    { 'Paid in full': /^#601 paid in full \(\$100.00\). If the other \$50.00 comes later/ },
  ],
  [
    'far too little',
    { paid: 8000, invoices: [invoice(601, 25000)] },
    { 'Paid in full': /^No unpaid/, Discount: /^No unpaid/ },
  ],
  [
    'too little, with tax',
    { paid: 8000, invoices: [invoice(601, 10000, { taxed: true })] },
    { 'Bank fee, I absorb it': /^#601 paid/, Discount: /with tax/ },
  ],
  [
    'a quarter too much',
    { paid: 15000, invoices: [invoice(601, 12000)] },
    { Tip: '#601 gets a $30.00 tip line and is paid ($120.00 + tip). The tip counts as income.' },
  ],
  [
    'too much for an invoice by the hour',
    { paid: 11000, invoices: [invoice(601, 10000, { unitLines: true })] },
    { Tip: /^A tip can’t/ },
  ],
  [
    'too much, by a payer of another client',
    { paid: 11000, invoices: [invoice(601, 10000)], line: knownToby },
    { Tip: MISMATCH },
  ],
  [
    'too much for one, but what two of the client make up',
    { paid: 11000, invoices: [invoice(601, 10000), invoice(602, 1000)], payment: { invoiceIds: ['601'] } },
    { Tip: /add up to this payment exactly/ },
  ],
  [
    'the same, but the payment didn’t pay the other',
    {
      paid: 11000,
      invoices: [invoice(601, 10000), invoice(602, 1000)],
      payment: { invoiceIds: ['601'] },
      line: { rejectedInvoiceIds: ['602'] },
    },
    { Tip: /^#601 gets/ },
  ],
])('%s', (_case, asked, expected) => {
  // In the last two cases 10000 and 1000 add up to the 11000 paid, so a tip is refused in favour
  // of a split. Once 602 is rejected, only 10000 is left, no split fits, and the tip opens.
  openPicker(asked);
  // Needed for the payer of another client, whose invoice isn't picked beforehand.
  choose('radio', /601/);
  for (const [label, text] of Object.entries(expected)) {
    const { parentElement } = button(label);
    // A plain string, or a pattern that starts with the invoice number, describes what the button
    // will do. Other patterns are reasons for refusal, and their button must be off.
    const isOpen = typeof text === 'string' || text.source.startsWith('^#');
    // The explanation shares a parent with its button, so the label is cut off the front first.
    expect(parentElement!.textContent!.slice(label.length)).toMatch(text);
    expect(isOff(label), label).toBe(!isOpen);
  }
  // While the amounts differ, the buttons for the kinds of difference take the place of Confirm.
  expect(screen.queryByRole('button', { name: 'Confirm' })).toBeNull();
});

test('the difference goes along with its name', () => {
  openPicker({ paid: 9200, invoices: [invoice(601, 10000)] });
  screen.getByText('$100.00 · $8.00 short');
  press('Bank fee, I absorb it');
  // The gap is 9200 - 10000 = -800, but it is sent without its sign.
  expect(told()).toEqual([['601', true, { difference: { kind: 'bank_fee', cents: 800 } }]]);
  expect(screen.queryByText('Who paid?')).toBeNull();
});

test('more than a quarter too much is no tip', () => {
  // The excess is 3100, and a quarter of 11900 is 2975. The tip of 3000 on 12000 in the table
  // above is exactly a quarter and still passes.
  openPicker({ paid: 15000, invoices: [invoice(601, 11900)] });
  screen.getByText(/^More than 25% over/);
  expect(screen.queryByRole('button', { name: /Tip|Confirm/ })).toBeNull();
});

test('an exact payment by a payer of another client is taken after a warning, and not remembered', () => {
  // With two offers nothing is picked beforehand, so Confirm starts disabled.
  openPicker({ paid: 9500, invoices: [invoice(601, 9500), invoice(602, 9500, ofToby)], line: knownToby });
  expect(isOff('Confirm')).toBe(true);
  choose('radio', /Toby/);
  screen.getByRole('switch', { name: 'Remember this payer' });
  // Toby's invoice fits the payer and kept the switch. Kim's doesn't, so this press sets
  // `remembers` to false and the switch disappears.
  choose('radio', /Kim/);
  screen.getByText('This payer usually pays for Toby Bell. Apply to Kim Hale’s invoice?');
  expect(screen.queryByRole('switch')).toBeNull();
  press('Confirm');
  expect(told()).toEqual([['601', false, { payerOverride: true }]]);
});

test('a guess that the payer contradicts isn’t picked beforehand', () => {
  // The amount is exact and there is one offer, so the reason alone prevents the pick.
  openPicker({ paid: 9500, invoices: [invoice(601, 9500)], payment: { reason: 'other_client' } });
  expect(isOff('Confirm')).toBe(true);
});

test('a payment of several invoices opens with them ticked', () => {
  // 606 and 607 have the same amount, so only `invoiceIds` and the client tell which one goes with
  // 605 to make 12000.
  const invoices = [invoice(605, 7000), invoice(606, 5000), invoice(607, 5000, ofToby)];
  const payment: Partial<FeedPayment> = { reason: 'several', invoiceIds: ['605', '606'] };
  openPicker({ paid: 12000, invoices, payment });
  expect(ticked()).toEqual(['#605 · Kim Hale, $70.00', '#606 · Kim Hale, $50.00']);
  screen.getByText('Selected $120.00 of $120.00');
  const other = screen.getByRole('checkbox', { name: '#607 · Toby Bell, Another client' });
  expect(other.getAttribute('aria-disabled')).toBe('true');

  // Ticking 605 again puts it behind 606, so 606 becomes the invoice that `confirm` gets first.
  choose('checkbox', /605/);
  expect(isOff('Confirm')).toBe(true);
  choose('checkbox', /605/);
  press('Confirm');
  expect(told()).toEqual([['606', true, { invoiceIds: ['606', '605'] }]]);
});

test('of several clients nothing is ticked, and turning the split off and on clears the ticks', () => {
  const invoices = [invoice(601, 7000), invoice(602, 5000, ofToby)];
  openPicker({ paid: 12000, invoices, payment: { reason: 'several' } });
  expect(ticked()).toEqual([]);
  // Gives the two taps on the switch something to clear, as nothing was ticked at the start.
  choose('checkbox', /601/);
  choose('switch', /several/);
  choose('switch', /several/);
  expect(ticked()).toEqual([]);
});

test('a payment of more invoices than can be picked says what to do instead', () => {
  // Seven times 5000 makes 35000, but six ticks reach only 30000, so the payment can't be
  // completed here.
  const visits = [601, 602, 603, 604, 605, 606, 607].map((number) => invoice(number, 5000));
  openPicker({ paid: 35000, invoices: visits, payment: { reason: 'several', invoiceIds: [] } });
  const isExplained = () => isShown(/^No more than 6 invoices .* mark each of them paid in Invoices/);
  // Five ticks are below the limit. The sixth reaches it with the sum still short, and both are
  // needed for the explanation.
  for (const { id } of visits.slice(0, 5)) choose('checkbox', new RegExp(id));
  expect(isExplained()).toBe(false);
  choose('checkbox', /606/);
  expect(isExplained()).toBe(true);
});

test('nothing can be confirmed while another answer is on its way', () => {
  // The single exact offer is picked beforehand, so only `isBusy` can keep Confirm off.
  openPicker({ paid: 9500, invoices: [invoice(601, 9500)], isBusy: true });
  expect(isOff('Confirm')).toBe(true);
});
