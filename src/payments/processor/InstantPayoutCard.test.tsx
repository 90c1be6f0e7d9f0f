import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { withCardAccount } from '../../../tests/support/cards.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import '../../../tests/support/screens.ts';
import { __registerDialogHost, __registerToastHost, type DialogHost } from '@/core/dialogs';
import { setCachedCountry } from '@/core/identity';
import { t } from '@/i18n/messages';
import { InstantPayoutCard } from './InstantPayoutCard';
import { parseQuote, payOutInstantly } from './payoutData';

const backend = freshBackend();
freshPhone(backend);
withCardAccount(backend);

const ACCOUNT = 'acct_olive';
const CREATE = { path: '/functions/v1/instant-payout/create' };
const offer = {
  amount: 500,
  currency: 'aud',
  destination: 'card_olive',
  destinationLabel: 'Visa',
  feeEstimate: 50,
};
const accounts = () => backend.regions.AU.cards.accounts;

const dialog = vi.fn<DialogHost>();
let toasts: string[];

beforeEach(() => {
  toasts = [];
  dialog.mockReset().mockResolvedValue(true);
  onTestFinished(__registerDialogHost(dialog));
  onTestFinished(__registerToastHost(({ message }) => toasts.push(message)));
  accounts().setBalance(ACCOUNT, 41_250);
});
afterEach(cleanup);

const button = () => screen.findByRole('button', { name: 'Pay out now' });
async function payOut(): Promise<string> {
  const before = toasts.length;
  fireEvent.click(await button());
  await waitFor(() => expect(toasts).toHaveLength(before + 1));
  return toasts.at(-1)!;
}

test('after a lost answer, a card that is shown anew learns of the same payout', async () => {
  setCachedCountry('AU');
  const before = accounts().payouts(ACCOUNT).length;
  render(<InstantPayoutCard />);
  await screen.findByText(/412\.50 available now/);
  backend.faults.next(CREATE, 'lost-answer');
  expect(await payOut()).toBe(t('instantPayout.unconfirmed'));

  // The balance is the same again: only the request's id prevents a second payout.
  cleanup();
  accounts().setBalance(ACCOUNT, 41_250);
  render(<InstantPayoutCard />);
  // Australians write the day before the month, and "pm" in small letters.
  expect(await payOut()).toMatch(
    /412\.50 is on its way to Visa •••• 5556\. Expected by \d+\/\d+\/\d+, \d+:\d+ [ap]m/,
  );
  expect(accounts().payouts(ACCOUNT)).toHaveLength(before + 1);
});

test('two taps ask once, and without a screen lock the second question can still stop it', async () => {
  dialog.mockResolvedValueOnce(true).mockResolvedValueOnce(false);
  render(<InstantPayoutCard />);
  const pressed = await button();
  fireEvent.click(pressed);
  fireEvent.click(pressed);
  await waitFor(() => expect(dialog).toHaveBeenCalledTimes(2));
  expect(dialog.mock.calls.map(([request]) => 'destructive' in request)).toEqual([false, true]);
  expect(accounts().balance(ACCOUNT)).toBe(41_250);
});

test('a changed offer and a refusal are told, and the card goes once all is paid out', async () => {
  render(<InstantPayoutCard />);
  await button();
  accounts().setBalance(ACCOUNT, 9000);
  expect(await payOut()).toBe(t('instantPayout.changed'));
  await screen.findByText(/90\.00 available now/);

  accounts().refuseNextPayout('instant_payouts_limit_exceeded');
  expect(await payOut()).toBe(t('instantPayout.refusedLimit'));
  await screen.findByText('Pay out now');
  expect(await payOut()).toContain('90.00 is on its way');
  await waitFor(() => expect(screen.queryByRole('button')).toBeNull());
});

test.each([
  [500, { success: false, code: 'server_error' }, { kind: 'unconfirmed' }],
  [546, { code: 'WORKER_LIMIT', message: 'Stopped' }, { kind: 'unconfirmed' }],
  [200, { success: true }, { kind: 'unconfirmed' }],
  [400, { code: 'new_rule', message: 'No.' }, { kind: 'refused', code: 'new_rule', message: 'No.' }],
  [
    200,
    { success: true, payoutId: 'po_1' },
    { kind: 'paid', amount: 500, currency: 'aud', arrivalDate: null, fee: null },
  ],
])('the answer %i %j', async (status, body, outcome) => {
  backend.faults.next(CREATE, { status, body });
  expect(await payOutInstantly(offer, 'request')).toEqual(outcome);
});

test.each([
  [{ available: false }, null],
  [{ currency: 'AUD' }, null],
  [{ amount: 0 }, null],
  [{ amount: 12.5 }, null],
  [{ destinationLabel: '' }, null],
  [{ feeEstimate: -1 }, { ...offer, feeEstimate: 0 }],
])('a quote with %j', (fields, expected) => {
  expect(parseQuote({ success: true, available: true, ...offer, ...fields })).toEqual(expected);
});
