import { describe, expect, test } from 'vitest';
import { invoiceItemsToLineItems, linesToInvoiceItems } from './invoiceLines';
import { jobToLineItems, linesToJobColumns } from './jobLines';
import { type LineItem, recomputeAmount, serviceToLine, sumLines } from './lineItems';

const aLine = (fields: Partial<LineItem>): LineItem => ({
  id: 'a',
  description: 'Mow',
  rate: 40,
  amount: 40,
  ...fields,
});

test('sums cents, not fractions of them', () => {
  expect(sumLines([{ amount: 0.1 }, { amount: 0.2 }, { amount: 1.004 }])).toBe(1.3);
});

test.each([
  ['hours', { rate: 35, qty: 1.5 }, 52.5],
  ['no quantity', { rate: 35, qty: null }, 35],
  ['a quantity that makes no sense', { rate: 35, qty: -2 }, 35],
])('an edited line costs its quantity times its rate: %s', (_case, fields, amount) => {
  expect(recomputeAmount(aLine(fields)).amount).toBe(amount);
});

test.each([
  [
    'a price of 0 is a price',
    { service_name: 'Quote', default_price: 0, price: 50 },
    { amount: 0, unit: null },
  ],
  [
    'by the hour',
    { name: 'Weeding', price: '45', is_unit_billing: true, unit: 'KM' },
    { amount: 45, unit: 'H' },
  ],
])('a line from a service: %s', (_case, service, expected) => {
  expect(serviceToLine(service)).toMatchObject(expected);
});

describe('a job', () => {
  const extras = [
    { description: 'Edges', price: 20 },
    { description: 'Green waste', price: 10 },
  ];

  test('keeps its price and extras through the editor', () => {
    const lines = jobToLineItems({ service_type: 'Mow', price: 50, extra_items: extras });
    expect(lines.map(({ amount }) => amount)).toEqual([20, 20, 10]);
    expect(linesToJobColumns(lines)).toEqual({
      price: 50,
      service_type: 'Mow',
      extra_items: extras,
      unit_line_items: null,
    });
  });

  test.each([
    ['extras above the price leave nothing, never less', { price: 25, extra_items: extras }, [0, 20, 10]],
    ['older rows', { price: 50, extras }, [20, 20, 10]],
    ['an emptied list wins over the older one', { price: 50, extra_items: [], extras }, [50]],
    [
      'numbers kept as texts',
      { price: '60', extra_items: [{ description: 'Edges', price: '15' }] },
      [45, 15],
    ],
  ])('%s', (_case, job, amounts) => {
    expect(jobToLineItems(job).map(({ amount }) => amount)).toEqual(amounts);
  });

  test('names its extras without the blanks that phones add, and each of them', () => {
    const lines = ['Mow ', 'Edges ', ' '].map((description) => aLine({ description }));
    const names = (list: { description: string }[] | null) => list?.map(({ description }) => description);
    expect(names(linesToJobColumns(lines).extra_items)).toEqual(['Edges', 'Extra']);
    const counted = lines.map((line) => ({ ...line, qty: 2 }));
    expect(names(linesToJobColumns(counted).unit_line_items)).toEqual(['Mow', 'Edges', 'Extra']);
  });

  test('writes every line with units once one of them is counted', () => {
    const columns = linesToJobColumns([
      aLine({ qty: 1 }),
      aLine({ id: 'b', rate: 8, amount: 16, qty: 2, unit: 'EA' }),
    ]);
    expect(columns.extra_items).toBeNull();
    expect(columns.unit_line_items).toMatchObject([
      { quantity: 1, unit: 'EA', total: 40 },
      { quantity: 2, unit_price: 8, total: 16 },
    ]);
    expect(jobToLineItems(columns).map(({ qty }) => qty)).toEqual([1, 2]);
  });
});

describe('an invoice', () => {
  test.each([
    ['no quantity', { qty: null, unit: 'H' }, undefined],
    ['one, with a unit', { qty: 1, unit: 'EA' }, 1],
    ['one, plain', { qty: 1 }, undefined],
    ['more', { qty: 3 }, 3],
    ['less', { qty: 0.5 }, 0.5],
  ] as const)('names the quantity where it says something: %s', (_case, fields, quantity) => {
    expect(linesToInvoiceItems([aLine(fields)])[0]?.quantity).toBe(quantity);
  });

  test('keeps a discounted price, whatever quantity and rate say', () => {
    const [line] = invoiceItemsToLineItems([
      { description: 'Bundle', price: '95', quantity: 2, unit_price: 50 },
    ]);
    expect(line).toMatchObject({ amount: 95, qty: 2, rate: 50, unit: 'EA' });
  });

  test('writes money as the shortest text', () => {
    const prices = [12.499999, 40, -3.75].map((amount) => linesToInvoiceItems([aLine({ amount })])[0]?.price);
    expect(prices).toEqual(['12.5', '40', '-3.75']);
  });
});
