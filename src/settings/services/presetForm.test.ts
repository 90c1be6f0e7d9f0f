/*
 * Checks how the form of a service becomes the values to store, which problems it reports, and how
 * stored lines are read back. Most forms start from `EMPTY_PRESET` with a valid name, so a case
 * names just the fields it is about.
 */
import { expect, test } from 'vitest';
import { EMPTY_PRESET, type PresetForm, readPreset } from './presetForm';
import { formatTotalDuration, newUnitLine, readUnitLines, withTotal } from './unitLines';

/**
 * Goes through `withTotal` as an edit on the screen does, since the price is summed from the
 * lines' totals.
 */
const line = (quantity: string, unit_price: string, unit_duration = '') =>
  withTotal({ ...newUnitLine(), quantity, unit_price, unit_duration });
const read = (form: Partial<PresetForm>) => readPreset({ ...EMPTY_PRESET, name: ' Mowing ', ...form });

// The two lines cost 2 × 15.50 + 40 = 71 and take 2 × 20 + 30 = 70 minutes. A comma can mark
// decimals or thousands: "12,50" is 12.5, but "1,500" is 1500.
test.each([
  ['without a length it takes half an hour', { price: '50' }, 50, 30],
  ['a keypad without a point', { price: '12,50', duration: '45' }, 12.5, 45],
  ['with thousands', { price: '1,500' }, 1500, 30],
  [
    'the sum of its lines',
    { pricing: 'unit', lines: [line('2', '15.50', '20'), line('1', '40', '30')] },
    71,
    70,
  ],
  ['lines with decimal commas', { pricing: 'unit', lines: [line('2,5', '15,50', '10')] }, 38.75, 25],
  ['lines without minutes', { pricing: 'unit', lines: [line('1', 'x')] }, 0, 30],
  ['a length of its own', { pricing: 'unit', duration: '90', lines: [line('1', '40', '30')] }, 40, 90],
] satisfies [string, Partial<PresetForm>, number, number][])(
  'what a service costs and takes: %s',
  (_case, form, default_price, duration_minutes) => {
    expect(read(form)).toMatchObject({ service_name: 'Mowing', default_price, duration_minutes });
  },
);

// The length is checked after the price, so its case needs a valid price to get that far.
test.each([
  [{ name: ' ' }, 'settings.serviceNameRequired'],
  [{ price: 'abc' }, 'settings.validPrice'],
  [{ price: '50', duration: '0' }, 'settings.validDuration'],
  [{ pricing: 'unit' }, 'settings.addLineItem'],
] satisfies [Partial<PresetForm>, string][])('%j is refused', (form, problem) => {
  expect(read(form)).toBe(problem);
});

test('a service that goes back to one price keeps neither lines nor their description', () => {
  expect(read({ price: '5', lines: [line('1', '40')], notes: 'Hedges' })).toMatchObject({
    is_unit_billing: false,
    unit_line_items_template: null,
    service_breakdown_notes: null,
  });
});

// The first line lacks a total and gets 2 × 15.5 = 31. The second has nothing but a total, which
// must survive although no rate explains it.
test('lines that were made elsewhere are read with what they lack', () => {
  const [old, priced] = readUnitLines([
    { unit_price: 15.5, quantity: 2, support_code: '01_019' },
    { total: 7 },
  ]);
  expect(old).toMatchObject({
    quantity: '2',
    unit_price: '15.5',
    unit: 'EA',
    total: 31,
    support_code: '01_019',
  });
  expect(priced).toMatchObject({ quantity: '1', unit_price: '', unit_duration: '', total: 7 });
});

// Whole hours leave out the minutes, and no minutes at all give null, not "0min".
test.each([
  ['45', '45min'],
  ['120', '2h'],
  ['95', '1h 35min'],
  ['', null],
])('%s minutes read %s', (minutes, shown) => {
  expect(formatTotalDuration([line('1', '5', minutes)])).toBe(shown);
});
