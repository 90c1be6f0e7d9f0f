import { expect, test } from 'vitest';
import { aJob } from '../../../tests/support/records.ts';
import { pricedAt } from './price';

test.each([
  ['an hour more', { quantity: 3, unit_price: 45 }, 180, { quantity: 4 }],
  ['half an hour more than one', { quantity: 1, unit_price: 50, unit: 'H' }, 75, { quantity: 1.5 }],
  ['an hour more than two and a half', { quantity: 2.5, unit_price: 50 }, 175, { quantity: 3.5 }],
  ['as many hours at a rounded price', { quantity: 3, unit_price: 45 }, 140, { unit_price: 46.67 }],
  ['two cheaper lawns, not one and a half', { quantity: 2, unit_price: 60 }, 90, { unit_price: 45 }],
  ['five cheaper lawns, not four and a half', { quantity: 5, unit_price: 45 }, 202.5, { unit_price: 40.5 }],
  ['one dearer mowing, not two', { quantity: 1, unit_price: 60 }, 120, { unit_price: 120 }],
  ['as many bags', { quantity: 5, unit_price: 10 }, 60, { unit_price: 12 }],
])('a new price is for %s, and the second line stays', (_case, fields, total, changed) => {
  const line = {
    id: 'li-1',
    description: 'Work',
    unit: 'EA',
    total: fields.quantity * fields.unit_price,
    ...fields,
  };
  const second = { id: 'li-2', description: 'Plants', quantity: 2, unit: 'EA', unit_price: 18, total: 36 };
  const job = { ...aJob({ price: line.total + 36, unit_line_items: [line, second] }), clients: null };
  expect(pricedAt(job, total + 36)).toEqual({
    price: total + 36,
    unit_line_items: [{ ...line, ...changed, total }, second],
  });
});
