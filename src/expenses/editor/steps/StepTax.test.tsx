import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { isOff, press } from '../../../../tests/support/taps.ts';
import { StepTax, type TaxChoice } from './StepTax';

const onSelect = vi.fn();
afterEach(cleanup);

const show = (initial: Partial<TaxChoice>, country = 'AU', taxLabel = 'GST') =>
  render(
    <StepTax
      basCodes
      country={country}
      taxLabel={taxLabel}
      amount={110}
      rate={0.1}
      initial={initial}
      onSelect={onSelect}
      onBack={() => {}}
    />,
  );
const pick = (name: RegExp) => fireEvent.click(screen.getByRole('radio', { name }));
const MESSAGE = 'Enter a GST amount between 0 and the total.';

test('the tax is worked out until the user changes it, which is taken up to the total', () => {
  show({ code: 'gst' });
  screen.getByText('$10.00');
  press('Edit');
  const field = screen.getByDisplayValue('10.00');
  for (const [typed, gstAmount] of [
    ['', null],
    ['110.01', null],
    ['110', 110],
    ['0', 0],
    ['9,996', 9996],
    ['9,99', 9.99],
  ] as const) {
    fireEvent.change(field, { target: { value: typed } });
    const isRefused = gstAmount === null || gstAmount > 110;
    expect([isOff('Next'), !!screen.queryByText(MESSAGE)]).toEqual([isRefused, isRefused]);
    if (isRefused) continue;
    press('Next');
    expect(onSelect).toHaveBeenLastCalledWith({ code: 'gst', gstAmount, isCapital: false });
  }
});

test('a tax that is above the total doesn’t matter to a purchase without tax', () => {
  show({ code: 'gst', gstAmount: 200 });
  pick(/^No GST/);
  press('Next');
  expect(onSelect).toHaveBeenLastCalledWith({ code: 'gst_free', gstAmount: null, isCapital: false });
});

test('a code that isn’t offered stays until another is chosen, and a capital purchase is remembered', () => {
  show({ code: 'input_taxed', isCapital: true });
  expect(screen.queryByRole('radio', { checked: true })).toBeNull();
  press('Next');
  expect(onSelect).toHaveBeenLastCalledWith({ code: 'input_taxed', gstAmount: null, isCapital: true });
  pick(/^Not on the BAS/);
  expect(screen.queryByRole('switch')).toBeNull();
  pick(/^No GST/);
  screen.getByRole('switch', { checked: true });
});

test.each([
  ['GB', 'VAT'],
  ['NZ', 'GST'],
  ['CA', 'GST/HST'],
])('in %s the return has its own name, and no Australian terms', (country, tax) => {
  show({ code: 'gst' }, country, tax);
  screen.getByRole('radio', { name: new RegExp(`^Not on the ${tax} return`) });
  expect(document.body.textContent).not.toMatch(/BAS|1B|G10|super|input taxed/);
});
