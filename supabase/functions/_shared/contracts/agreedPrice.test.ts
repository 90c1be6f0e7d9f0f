import { expect, test } from 'vitest';
import { type ContractForPrice, hasAgreedPrice } from './agreedPrice.ts';

const contract: ContractForPrice = {
  status: 'signed',
  effective_end_date: null,
  price_basis: 'per_visit',
  price_cents: '8000',
  service: 'Lawn mowing',
  start_date: '2026-04-06',
  end_date: '2026-10-05',
};
const ended = { status: 'cancelled', effective_end_date: '2026-06-01' };

test.each([
  ['on its first day', {}, { scheduled_date: '2026-04-06' }, true],
  ['before it', {}, { scheduled_date: '2026-04-05' }, false],
  ['on its last day', {}, { scheduled_date: '2026-10-05' }, true],
  ['after it', {}, { scheduled_date: '2026-10-06' }, false],
  ['with the service typed in another way', { service: 'lawn mowing ' }, {}, true],
  [
    'at its price, though it words the service in another way',
    { service: 'Corte de césped' },
    { price: 100, extra_items: [{ description: 'Edging', price: 20 }] },
    true,
  ],
  ['of another service', {}, { service_type: 'Hedge trim' }, false],
  ['without a day', {}, { scheduled_date: null }, false],
  ['until the notice of the business ends', ended, { scheduled_date: '2026-06-01' }, true],
  ['after that', ended, { scheduled_date: '2026-06-02' }, false],
  ['once it was withdrawn', { status: 'cancelled' }, {}, false],
  ['before it is signed', { status: 'sent' }, {}, false],
  ['of a season, which has monthly bills', { price_basis: 'per_month' }, {}, false],
])('a contract settles the price of a visit %s: %j %j %s', (_case, fields, visit, expected) => {
  const usual = { service_type: 'Lawn mowing', scheduled_date: '2026-05-04' };
  expect(hasAgreedPrice({ ...usual, ...visit }, [{ ...contract, ...fields }])).toBe(expected);
});
