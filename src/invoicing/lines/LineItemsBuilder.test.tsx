/*
 * Checks the editor of an invoice's lines through what the user sees and types. `Host` plays the
 * parent: it holds the lines, passes them in and takes each change back, so that an edit goes the
 * full way round before the next one. The tests then compare two things that can differ, the text
 * in a field and the line in `current`.
 */
import { cleanup, fireEvent, render, screen, within } from '@testing-library/react';
import { type ComponentProps, useEffect, useState } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import type { LineItem } from './lineItems';
import { LineItemsBuilder } from './LineItemsBuilder';

const MOW: LineItem = { id: 'a', description: 'Mow', rate: 30, amount: 30 };
const HEDGE: LineItem = { id: 'b', description: 'Hedge', rate: 20, amount: 20 };
/**
 * The odd values are deliberate inputs: 40.4 minutes is reported as 40, and an empty price and a
 * length of 0 are reported as undefined.
 */
const PRESETS = [
  { name: 'Mowing', price: '45', duration: 40.4 },
  { name: 'Weeding', price: '', duration: 0 },
];

/**
 * The lines as `Host` last held them, for the tests to read from outside React.
 */
let current: LineItem[];

function Host({ lines, ...props }: Partial<ComponentProps<typeof LineItemsBuilder>>) {
  const [held, setHeld] = useState([...(lines ?? [MOW])]);
  // `void` drops the value of the assignment, since an effect may return nothing but a cleanup
  // function.
  useEffect(() => void (current = held), [held]);
  return <LineItemsBuilder currencySymbol="£" presets={PRESETS} {...props} lines={held} onChange={setHeld} />;
}

const line = (index: number) => within(screen.getAllByRole('group')[index]!);
const field = (index: number, name: string) => line(index).getByRole<HTMLInputElement>('textbox', { name });
const type = (index: number, name: string, value: string) =>
  fireEvent.change(field(index, name), { target: { value } });

afterEach(cleanup);

// The text has to stay as typed: turning "12." into "12" would take away the point before the
// decimals. A comma counts as a point in "12,5" but separates thousands in "1,250". A quantity of
// 0 becomes null, so the amount is the rate, 30.
test.each([
  ['a price half typed', 'Price', '12.', { rate: 12, amount: 12 }],
  ['a comma for a point', 'Price', '12,5', { rate: 12.5, amount: 12.5 }],
  ['thousands', 'Price', '1,250', { rate: 1250, amount: 1250 }],
  ['a quantity', 'Qty', '3', { qty: 3, amount: 90 }],
  ['a quantity of 0 is none', 'Qty', '0', { qty: null, amount: 30 }],
])('typing leaves the text and prices the line: %s', (_case, name, text, expected) => {
  render(<Host />);
  type(0, name, text);
  expect(current[0]).toMatchObject(expected);
  expect(field(0, name).value).toBe(text);
});

test('a price has no minus, and shows none: the line would look like a discount, and raise the total', () => {
  render(<Host />);
  type(0, 'Price', '-5');
  expect(current[0]).toMatchObject({ rate: 5, amount: 5 });
  expect(field(0, 'Price').value).toBe('5');
});

test('a service from the list brings its price, and for the first line its length', () => {
  const onPicked = vi.fn();
  render(<Host lines={[MOW, HEDGE]} onPrimaryServicePicked={onPicked} />);
  // The second line goes first. If it reported its service too, the check for exactly one call
  // would fail.
  for (const index of [1, 0]) {
    // A half-typed text is left in the field, to show that the picked price replaces it on screen
    // as well as in the line.
    type(index, 'Price', '7.');
    type(index, 'Description', 'mow');
    fireEvent.click(line(index).getByRole('button', { name: /^Mowing/ }));
    expect(current[index]).toMatchObject({ description: 'Mowing', amount: 45 });
    expect(field(index, 'Price').value).toBe('45');
  }
  expect(onPicked).toHaveBeenCalledExactlyOnceWith({ name: 'Mowing', price: 45, duration: 40 });

  // "Weeding" has no price, so the line keeps the 45 from "Mowing", and the callback gets
  // undefined rather than 0.
  type(0, 'Description', 'wee');
  fireEvent.click(line(0).getByRole('button', { name: 'Weeding' }));
  expect(current[0]).toMatchObject({ description: 'Weeding', amount: 45 });
  expect(onPicked).toHaveBeenLastCalledWith({ name: 'Weeding', price: undefined, duration: undefined });
});

test('who has no services yet is offered no list to open', () => {
  render(<Host presets={[]} />);
  expect(screen.queryByRole('button', { name: 'Choose a service' })).toBeNull();
});

test('words of one’s own are taken as they are', () => {
  render(<Host />);
  type(0, 'Description', 'Gutters');
  // The words are in the line already, without a click on this offer, and the price is untouched.
  expect(screen.getByText('Use custom: "Gutters"')).toBeDefined();
  expect(current[0]).toMatchObject({ description: 'Gutters', amount: 30 });
});

test('a new name leaves a price that was rounded, though quantity times rate misses it by a cent', () => {
  // 3 × 43.33 is 129.99, so working out the amount again on a new name would change a price of
  // 130. A new quantity does work it out: 2 × 43.33 is 86.66.
  render(<Host lines={[{ ...MOW, qty: 3, rate: 43.33, amount: 130 }]} />);
  type(0, 'Description', 'Mow and edge');
  expect(current[0]).toMatchObject({ description: 'Mow and edge', amount: 130 });
  type(0, 'Qty', '2');
  expect(current[0]).toMatchObject({ amount: 86.66 });
});

test('more lines have a total, and can go again', () => {
  render(<Host />);
  expect(screen.queryByText('Total')).toBeNull();
  fireEvent.click(screen.getByRole('button', { name: 'Add line item' }));
  type(1, 'Price', '12.50');
  // 30 + 12.50. The total shows only while there is more than one line.
  expect(screen.getByText('£42.50')).toBeDefined();
  fireEvent.click(screen.getByRole('button', { name: 'Delete, Mow' }));
  expect(current).toMatchObject([{ amount: 12.5 }]);
  expect(screen.queryByText('Total')).toBeNull();
  // The last line can't be deleted, so the editor is never left empty this way.
  expect(screen.queryByRole('button', { name: /^Delete/ })).toBeNull();
});

test.each([
  ['Weekly', '≈ every 3 weeks'],
  ['Daily', '≈ every 3 days'],
  ['unknown', null],
])('an extra of a %s job can come on every 3rd visit', (cadenceFrequency, caption) => {
  render(<Host lines={[MOW, HEDGE]} cadenceFrequency={cadenceFrequency} />);
  // `getByRole` throws if it finds two, so this also shows that the first line has no such choice:
  // it belongs to every visit.
  fireEvent.click(screen.getByRole('button', { name: 'Every 3rd' }));
  expect(current.map(({ every_n_visits }) => every_n_visits)).toEqual([undefined, 3]);
  // The caption multiplies the job's own rhythm, so weekly becomes every 3 weeks. An unknown
  // rhythm has no caption, but the 3 is stored all the same.
  expect(screen.queryByText(/^≈/)?.textContent ?? null).toBe(caption);
  fireEvent.click(screen.getByRole('button', { name: 'Every visit' }));
  // Going back stores null, unlike the first line, where the field was never set.
  expect(current[1]!.every_n_visits).toBeNull();
});
