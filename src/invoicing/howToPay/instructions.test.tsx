/*
 * Checks the validation, the stored form and the summary of payment instructions, and then the
 * editor's handling of the check payee. `Editor` holds the state that `HowClientsPaySection`
 * lacks, so that clicks and typing come back to it as its next `value`. The queries use the
 * translated texts and depend on their wording.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { expect, test } from 'vitest';
import { HowClientsPaySection } from './HowClientsPaySection';
import {
  howToPaySummary,
  normalizePaymentInstructions,
  type PaymentInstructions,
  validatePaymentInstructions,
} from './instructions';

const on = true;

test.each([
  [{ zelle: { on, to: ' jess@example.com ' } }, undefined],
  [{ zelle: { on, to: '+1 (555) 123-4567' } }, undefined],
  [{ zelle: { on, to: '123 4567' } }, 'errZelleInvalid'],
  [{ zelle: { on, to: '555 123 4567 x' } }, 'errZelleInvalid'],
  [{ zelle: { on } }, 'errZelleEmpty'],
  [{ venmo: { on, handle: '@abcd' } }, 'errVenmoInvalid'],
  [{ venmo: { on, handle: '@ good-name' } }, undefined],
  [{ venmo: { on: false, handle: '' }, cash: { on } }, undefined],
  [{ cash_app: { on, tag: '$' } }, 'errCashAppEmpty'],
  [{ cash_app: { on, tag: '$a-b' } }, 'errCashAppInvalid'],
  [{ check: { on, payable_to: ' ' }, venmo: { on } }, 'errVenmoEmpty'],
  [{ check: { on, payable_to: ' ' } }, 'errCheckEmpty'],
])('the first problem of %j is %s', (value, problem) => {
  // `Object.values` keeps the order of insertion, which is the editor's order, so Venmo's problem
  // comes before the check's.
  expect(Object.values(validatePaymentInstructions(value))[0]).toBe(problem && `howToPay.${problem}`);
});

test('what is stored is trimmed and cut, and leaves out untouched methods', () => {
  // The emoji takes two UTF-16 units, so the text has 201. Cutting at 200 leaves half the emoji,
  // which goes too: 199 remain.
  const check = { payable_to: 'a'.repeat(199) + '🌱' };
  expect(normalizePaymentInstructions({ venmo: { on, handle: ' @ good_name ' }, check })).toStrictEqual({
    v: 1,
    venmo: { on, handle: 'good_name' },
    check: { on: false, payable_to: 'a'.repeat(199), mail_to: '' },
  });
});

// Zelle without a recipient is left out, but checks count without a payee. Card and four methods
// make five words, of which three are shown, hence `+2`.
test.each([
  [null, false, 'Not set up'],
  [{ zelle: { on, to: '' }, check: { on }, cash: { on } }, true, 'Card · Checks · Cash'],
  [
    { zelle: { on, to: 'z' }, venmo: { on, handle: 'v' }, check: { on }, cash: { on } },
    true,
    'Card · Zelle · Venmo +2',
  ],
])('%j, with cards %s, is summed up as %s', (value, cardOn, summary) => {
  expect(howToPaySummary(value, cardOn)).toBe(summary);
});

function Editor() {
  const [value, setValue] = useState<PaymentInstructions>({});
  return (
    <HowClientsPaySection value={value} onChange={setValue} businessName="Jess Mows " stripeOn={false} />
  );
}

test('checks start payable to the business, and keep what was typed while they are off', () => {
  render(<Editor />);
  const turnChecks = () => fireEvent.click(screen.getByRole('switch', { name: 'Check' }));
  const payee = () => screen.getByLabelText<HTMLInputElement>('Make checks payable to');
  turnChecks();
  expect(payee().value).toBe('Jess Mows');
  expect(screen.queryByText(/^Nothing yet/)).toBeNull();
  fireEvent.change(payee(), { target: { value: 'Jess Lee' } });
  turnChecks();
  // `getByText` throws when the text is missing, so this line is itself the check that the warning
  // is back.
  screen.getByText(/^Nothing yet/);
  turnChecks();
  expect(payee().value).toBe('Jess Lee');
});
