import { describe, expect, test } from 'vitest';
import { aClient, aJob, anInvoice } from '../../../tests/support/records.ts';
import { setClock } from '../../../tests/support/clock.ts';
import type { ContractForPrice } from '../../../supabase/functions/_shared/contracts/agreedPrice';
import { cardFeeOf, deliveryOf } from './reviewedJob';

const signedPrice: ContractForPrice = {
  status: 'signed',
  effective_end_date: null,
  price_basis: 'per_visit',
  price_cents: '6000',
  service: 'Lawn mowing',
  start_date: '2025-01-01',
  end_date: '2025-12-31',
};

describe('the card fee on top', () => {
  test.each([
    ['AU', 100, {}, 3.05],
    ['AU', 49.99, {}, 1.68],
    ['AU', 50, {}, 2.19],
    ['US', 100, {}, 4.02],
    ['US', 100, { job: false, client: true, business: true }, 0],
    ['US', 100, { job: true, client: false }, 4.02],
    ['US', 100, { client: false, business: true }, 0],
    ['US', 100, { business: false }, 0],
    ['US', 100, { canTakeCards: false }, 0],
    ['US', 100, { job: true, contracts: [signedPrice] }, 0],
    ['US', 100, { job: true, draft: false }, 0],
    ['US', 0, {}, 0],
  ])('%s, %s, %o: %s', (country, price, choices, fee) => {
    setClock('2026-09-30T23:59[Australia/Sydney]');
    const { job = null, client = null, business = null, canTakeCards = true } = choices as Choices;
    const { contracts, draft } = choices as Choices;
    const clients = { ...aClient({ pass_fees: client }), contracts };
    const saved =
      draft === undefined ? null : anInvoice({ status: 'draft', fees_passed: draft, stripe_fee: 4.02 });
    const reviewed = { ...aJob({ price, pass_fees_to_client: job }), clients, draft: saved };
    expect(cardFeeOf(reviewed, { country, passFees: business, canTakeCards })).toBe(fee);
  });

  test('is none in Australia from 1 October 2026', () => {
    setClock('2026-10-01T00:00[Australia/Sydney]');
    const job = { ...aJob({ price: 100 }), clients: aClient() };
    expect(cardFeeOf(job, { country: 'AU', passFees: true, canTakeCards: true })).toBe(0);
  });
});

interface Choices {
  job?: boolean;
  client?: boolean;
  business?: boolean;
  draft?: boolean;
  canTakeCards?: boolean;
  contracts?: ContractForPrice[];
}

const phone = '0412 555 100';
const email = 'ada@clients.example';

test.each([
  ['her own way needs a number that may text', { phone, invoice_delivery: 'sms' }, null, false, 'share'],
  ['then her e-mail is left', { phone, email, invoice_delivery: 'sms' }, null, false, 'email'],
  ['the address for invoices alone counts too', { invoice_email: email }, 'email', false, 'email'],
  ['only a phone, while e-mail is usual', { phone }, 'email', true, 'sms'],
  ['a number that can’t be texted', { phone: '08 9555 0100' }, 'sms', true, 'share'],
] as const)('an invoice’s way to the client: %s', (_case, fields, accountDefault, canText, way) => {
  const job = { ...aJob(), clients: aClient(fields) };
  expect(deliveryOf(job, { country: 'AU', accountDefault, canText: () => canText })).toBe(way);
});
