import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { type ReactElement, useState } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { computeWizardFinancials } from '../../financials';
import type { PaymentRail } from '../../howToPay/rail';
import { newBlankLine } from '../../lines/lineItems';
import type { WizardSubStep } from '../engine/types';
import { canReviewLines } from '../entry';
import type { ReviewDelivery, ReviewRecipient } from './review/types';
import { StepProcessing } from './StepProcessing';
import { StepReview } from './StepReview';

afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

// Waits, as icons render again once their font has loaded.
const show = (piece: ReactElement) => act(async () => void render(piece));
const button = (name: string | RegExp) => screen.getByRole('button', { name });
const press = (name: string | RegExp) => act(async () => button(name).click());
const isOff = (control: HTMLElement) => control.getAttribute('aria-disabled') === 'true';
const type = (label: string, value: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value } });
const ignore = () => {};

/** Shows the review, and waits until its send button works. */
async function showSettled(review: ReactElement): Promise<void> {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await show(review);
  act(() => void vi.advanceTimersByTime(1000));
  vi.useRealTimers();
}

interface Scene {
  prices?: number[];
  country?: string;
  rail?: Partial<PaymentRail>;
  recipient?: Partial<ReviewRecipient>;
  delivery?: Partial<ReviewDelivery>;
}

/** The review with the state that the wizard holds for it. */
function Review({ prices = [60], country = 'AU', ...scene }: Scene) {
  const [lines, setLines] = useState(() =>
    prices.map((rate) => ({ ...newBlankLine(), description: 'Mowing', rate, amount: rate })),
  );
  const [rail, setRail] = useState<PaymentRail>({
    stripe: false,
    owner: true,
    howToPay: null,
    bank: { bankName: '', branch: '', account: '' },
    ...scene.rail,
  });
  const profile = { country };
  const tax = { isTaxInclusive: true, gstFree: false };
  const items = lines.map(({ amount }) => ({ price: amount }));
  const financials = computeWizardFinancials({ items, profile, ...tax, passFees: false, isQuote: false });
  return (
    <StepReview
      mode="send"
      isQuote={false}
      alreadySent
      profile={profile}
      lines={lines}
      onChangeLines={setLines}
      canSend={canReviewLines(lines, false)}
      money={{
        ...tax,
        financials,
        canUseStripe: false,
        setIsTaxInclusive: ignore,
        onToggleGstFree: ignore,
        onTogglePassFees: ignore,
      }}
      note={{ text: '', onChange: ignore }}
      payment={
        scene.rail && {
          rail,
          onChangeBank: (bank) => setRail({ ...rail, bank }),
          onChangeHowToPay: ignore,
          onAddCardPayments: ignore,
        }
      }
      recipient={{
        clientId: 'hal',
        clientEmail: 'hal@test.example',
        hasPhone: false,
        hasEmail: true,
        hasNoContact: false,
        emailUndelivered: false,
        canCharge: false,
        ...scene.recipient,
      }}
      delivery={{
        defaultChannel: 'email',
        choice: 'email',
        remember: false,
        sheetOpen: false,
        onChangeChoice: ignore,
        onChangeRemember: ignore,
        onSheetOpenChange: ignore,
        onSend: async () => {},
        ...scene.delivery,
      }}
    />
  );
}

test('a price is edited in place, with a comma for its decimals too, and a quantity of 0 is none', async () => {
  await show(<Review />);
  await press(/^Edit price/);
  type('PRICE ($)', '-12,50');
  screen.getByDisplayValue('12,50');
  button('SEND INVOICE · $12.50');

  act(() => screen.getByLabelText('Quantity').focus());
  type('Quantity', '3');
  screen.getByText('3 × $12.50');
  button('SEND INVOICE · $37.50');
  type('Quantity', '0');
  button('SEND INVOICE · $12.50');

  act(() => screen.getByLabelText('Quantity').blur());
  await waitFor(() => expect(screen.queryByRole('textbox')).toBeNull());
});

test('a new line is described, then priced; the last line cannot be removed', async () => {
  await showSettled(<Review />);
  await press('Add a line');
  type('What was done', 'Edges');
  expect(isOff(button(/^SEND/))).toBe(true);
  fireEvent.keyDown(screen.getByLabelText('What was done'), { key: 'Enter' });
  type('PRICE ($)', '20');
  expect(isOff(button('SEND INVOICE · $80.00'))).toBe(false);

  act(() => screen.getAllByRole('button', { name: 'Delete' })[0]?.click());
  button('SEND INVOICE · $20.00');
  expect(screen.queryByRole('button', { name: 'Delete' })).toBeNull();
});

test('a tap that was meant for the step before sends nothing', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const onSend = vi.fn(async () => {});
  await show(<Review delivery={{ onSend }} />);
  act(() => void vi.advanceTimersByTime(600));
  await press(/^SEND/);
  expect(onSend).not.toHaveBeenCalled();

  act(() => void vi.advanceTimersByTime(400));
  await press(/^SEND/);
  expect(onSend).toHaveBeenCalledOnce();
});

test('a double tap sends once, and only a channel is remembered', async () => {
  const onSend = vi.fn(async () => {});
  await showSettled(<Review delivery={{ onSend, remember: true, sheetOpen: true }} />);
  await act(async () => screen.getAllByLabelText(/^SEND/).forEach((send) => send.click()));
  await press('Save Changes');
  expect(onSend.mock.calls).toEqual([
    ['email', { remember: true }],
    ['update_only', { remember: false }],
  ]);
});

test.each([
  ['a bouncing address', { recipient: { emailUndelivered: true } }, true],
  ['a line without a price', { prices: [60, 0] }, true],
  ['a discount line, which would lose its minus sign', { prices: [60, -10] }, false],
])('%s stops both send buttons', async (_case, scene, canSave) => {
  await showSettled(<Review {...scene} delivery={{ sheetOpen: true }} />);
  expect(screen.getAllByLabelText(/^SEND/).map(isOff)).toEqual([true, true]);
  expect([button('Save Changes'), button('Download PDF')].map(isOff)).toEqual([!canSave, !canSave]);
});

test('an owner with no way to be paid gets the bank fields at once, under a title that stays', async () => {
  await show(<Review rail={{}} />);
  type('BSB', '062000');
  type('Account #', '1234');
  button('Set up how your client pays, Bank transfer');
});

test('a PayID that stands alone is named as what the invoice says', async () => {
  await show(<Review rail={{ bank: { bankName: '', branch: '', account: '', payId: '0491 570 006' } }} />);
  await press('Advanced settings, Bank transfer');
  screen.getByText('PayID: 0491 570 006');
});

test('other members only see how the client pays', async () => {
  await show(<Review rail={{ owner: false }} />);
  await press(/^Advanced settings/);
  screen.getByText('No card payments or bank details yet · Set by the owner');
  expect(screen.queryByRole('textbox')).toBeNull();
});

test("a US business's bank fields stay while its account number is retyped", async () => {
  await show(
    <Review country="US" rail={{ howToPay: {}, bank: { bankName: '', branch: '021', account: '7' } }} />,
  );
  await press(/^Advanced settings/);
  type('Account #', '');
  type('Account #', '8');
  button('Advanced settings, Bank transfer');
});

test.each([
  ['finalize', 'Retry', true],
  ['charge', 'Send Invoice Instead', false],
] as const)('a failed %s offers "%s" alone', async (key, offer, explainsRetry) => {
  const subSteps: WizardSubStep[] = [
    { key: 'upsert', label: 'Saving', status: 'done' },
    { key, label: 'Working', status: 'failed', error: 'It broke' },
  ];
  await show(
    <StepProcessing
      subSteps={subSteps}
      hasFailedSubSteps
      allDone={false}
      onRetry={ignore}
      onSendInstead={ignore}
    />,
  );
  screen.getByText('It broke');
  expect(screen.getAllByRole('button')).toEqual([button(offer)]);
  expect(!!screen.queryByText(/^Some steps failed/)).toBe(explainsRetry);
});
