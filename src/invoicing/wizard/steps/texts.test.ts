import { expect, onTestFinished, test, vi } from 'vitest';
import { computeWizardFinancials, type FinancialsProfile } from '../../financials';
import type { PaymentRail } from '../../howToPay/rail';
import { newBlankLine } from '../../lines/lineItems';
import { canReviewLines } from '../entry';
import { linesHint } from './linesHint';
import { businessPricing, feeLine, type Pricing, taxLines } from './pricing';
import { paymentSummary, noteReplacesInstructions, settingsSubtitle } from './review/rowTexts';
import { sendButtonLabel } from './review/sendTexts';

/** An invoice of 60, by default from a registered Australian business with a card account. */
function pricing(
  business: FinancialsProfile,
  own: { isTaxInclusive?: boolean; gstFree?: boolean } = {},
): Pricing {
  const profile = {
    country: 'AU',
    is_gst_registered: true,
    stripe_onboarded: true,
    stripe_account_id: 'acct',
    ...business,
  };
  const choices = { isTaxInclusive: true, gstFree: false, ...own };
  const financials = computeWizardFinancials({
    items: [{ price: 60 }],
    profile,
    passFees: false,
    isQuote: false,
    ...choices,
  });
  return { ...businessPricing(profile), ...choices, financials, canUseStripe: true };
}

const aRail = (fields: Partial<PaymentRail>): PaymentRail => ({
  stripe: false,
  owner: true,
  howToPay: null,
  bank: { bankName: '', branch: '', account: '' },
  ...fields,
});

test.each([
  ['included', {}, {}, ['Includes $5.45 GST (prices include GST)']],
  ['on top', { country: 'GB' }, { isTaxInclusive: false }, ['Includes £12.00 VAT (added to your prices)']],
  [
    'a second tax',
    { secondary_tax_label: 'Levy', secondary_tax_rate: 5 },
    { isTaxInclusive: false },
    ['Includes $6.00 GST (added to your prices)', 'Includes $3.00 Levy'],
  ],
  ['tax-free', {}, { gstFree: true }, ['Includes $0.00 GST (GST-free)']],
  ['not registered', { is_gst_registered: false }, { gstFree: true }, []],
])('tax: %s', (_case, business, choices, expected) => {
  expect(taxLines(pricing(business, choices))).toEqual(expected);
});

test('the fee is named after the way that the client can pay', () => {
  expect(feeLine(pricing({}))).toBe('You get $57.68 · card fee $2.32 is on you');
  expect(feeLine(pricing({ card_payments_disabled: true }))).toContain('PayTo fee');
});

test('the card fee is a setting only where it may be passed on', () => {
  vi.setSystemTime('2026-10-01'); // Australia bars surcharges from this day on
  onTestFinished(() => void vi.useRealTimers());
  expect(settingsSubtitle(pricing({ country: 'GB' }, { isTaxInclusive: false }))).toMatch(
    /^VAT added on top/,
  );
  expect(settingsSubtitle(pricing({ country: 'NZ' }))).toBe('Prices include GST · Card fee absorbed');
  expect(settingsSubtitle(pricing({}, { gstFree: true }))).toBe('Prices include GST · GST-free (on)');
});

const bank = { bankName: '', branch: '062000', account: '1234' };
const cash = { cash: { on: true } };

test.each([
  [{}, 'No card payments or bank details yet'],
  [{ bank: { ...bank, account: ' ' }, stripe: true }, 'Paid by card (Pay Now link)'],
  [{ bank, stripe: true }, 'Card + bank transfer'],
  [{ howToPay: {} }, "Invoice doesn't say how to pay yet"],
  [{ howToPay: {}, stripe: true }, 'Paid by card (Pay Now link)'],
  [{ howToPay: cash, stripe: true }, 'Card · Cash'],
  [{ howToPay: cash, bank }, 'Bank transfer'],
])('how to pay, of %j', (rail, expected) => {
  expect(paymentSummary(aRail(rail), false)).toBe(expected);
});

test.each([
  ['Venmo me', {}, true],
  ['CashApp is fine', {}, true],
  ['to $jess', {}, true],
  ['Please mail us a check', {}, true],
  ['Checks made payable to Jess', {}, true],
  ['Paid $40. Check the gate', {}, false],
  ['Venmo me', cash, false],
  ['Venmo me', null, false],
])('the note "%s" with instructions %j gets a hint: %s', (note, howToPay, expected) => {
  expect(noteReplacesInstructions(note, aRail({ howToPay }))).toBe(expected);
});

test.each([
  ['email', false, 'send', 'SEND INVOICE · $9.00'],
  ['sms', true, 'new', 'SEND QUOTE · $9.00'],
  ['both', false, 'resend', 'RESEND INVOICE · $9.00'],
  ['share', true, 'resend', 'RESEND QUOTE · $9.00'],
  ['charge', false, 'resend', 'CHARGE CARD · $9.00'],
  ['email', false, 'charge', 'SEND INVOICE · $9.00'],
] as const)('the button for %s, quote %s, mode %s', (choice, isQuote, mode, expected) => {
  expect(sendButtonLabel({ choice, isQuote, mode, amount: '$9.00' })).toBe(expected);
});

const line = (description: string, amount: number) => ({ ...newBlankLine(), description, amount });

test.each([
  ['a blank invoice', [line('', 0)], false, 'Add a description and price to at least one line item.'],
  ['a blank quote', [line('', 0)], true, null],
  ['a free quote', [line('Look', 0)], true, null],
  [
    'blank lines count',
    [line('Mow', 9), line('', 0), line('', 5)],
    false,
    'Line 3 needs a description and a price.',
  ],
  ['a discount', [line('Mow', 9), line('Off', -5)], false, 'Line 2 needs a description and a price.'],
])('the hint under the lines: %s', (_case, lines, isQuote, expected) => {
  expect(linesHint(lines, isQuote, canReviewLines(lines, isQuote))).toBe(expected);
});
