import { expect, test } from 'vitest';
import { type ClientValues, valuesOfClient, valuesOfNewClient } from '../form/values';
import { findProblem } from './checks';
import { changedClientColumns, toClientRecord } from './record';

const ALL = { invoiceDeliverySupported: true, usualPaymentSupported: true };
const entered = (values: Partial<ClientValues>) => ({ ...valuesOfNewClient({ name: 'Ada' }), ...values });
const entry = (phone: string, is_default = false) => ({
  label: 'Work',
  phone,
  is_default,
  use_whatsapp: !is_default,
});

test.each<[Partial<ClientValues>, string | undefined]>([
  [{ name: ' ', email: 'a@b' }, 'nameError'],
  [{ email: ' a@b.co.uk ' }, undefined],
  [{ email: 'a@b' }, 'emailError'],
  [{ email: 'a@b.' }, 'emailError'],
  [{ ccEmail: 'a b@c.de' }, 'ccEmailError'],
  [{ invoiceEmail: 'a@@c.de' }, 'saveError'],
  [{ autopayLimit: '50' }, undefined],
  [{ autopayLimit: '10000' }, undefined],
  [{ autopayLimit: '1e3' }, undefined],
  [{ autopayLimit: '50,50' }, undefined],
  [{ autopayLimit: '1,000' }, undefined],
  [{ autopayLimit: '49.99' }, 'saveError'],
  [{ autopayLimit: '1e5' }, 'saveError'],
  [{ autopayLimit: '0x64' }, 'saveError'],
  [{ autopayLimit: '60 a month' }, 'saveError'],
  [{ clientTaxRate: '30' }, undefined],
  [{ clientTaxRate: '0' }, 'taxRateError'],
  [{ clientTaxRate: '%' }, 'taxRateError'],
])('%j: %s', (values, place) => {
  expect(findProblem(entered(values), null, 'AU')?.place).toBe(place);
});

test.each([
  ['US', undefined],
  ['CA', 'taxRateError'],
  [null, 'taxRateError'],
])('a tax-exempt client in %s: %s', (country, place) => {
  expect(findProblem(entered({ clientTaxRate: '0' }), null, country)?.place).toBe(place);
});

test('a limit that is saved can be changed but not taken away', () => {
  const stored = { id: 'ada', name: 'Ada', autopay_limit: 120 };
  expect(findProblem(entered({}), stored, 'AU')?.message).toBe(
    'Enter a limit, or leave the saved limit unchanged.',
  );
  expect(findProblem(entered({ autopayLimit: '5' }), stored, 'GB')?.message).toBe(
    'Enter a value between £50 and £10,000',
  );
});

test.each<[string, Partial<ClientValues>, object]>([
  ['a name alone', {}, { email: '', phone: '', phones: null, address_text: null, reminders_enabled: true }],
  ['a rate with its sign', { clientTaxRate: '7.25%' }, { custom_tax_rate: 7.25 }],
  ['a rate with a comma', { clientTaxRate: '7,25' }, { custom_tax_rate: 7.25 }],
  ['half a position', { address: ' 5 Oak Rd ', lat: 1 }, { address_text: '5 Oak Rd', lat: null, lng: null }],
  [
    'no set address',
    { address: '5 Oak Rd', lat: 1, lng: 2, noFixedAddress: true },
    { address_text: null, lat: null },
  ],
  [
    'an empty default number',
    { phones: [entry('', true), entry('+61 (0)4 12-3')] },
    { phone: '+6104123', use_whatsapp: true, phones: [{ phone: '+6104123', is_default: true }] },
  ],
])('the record of %s', (_case, values, record) => {
  expect(toClientRecord(entered(values), ALL)).toMatchObject(record);
});

test('every value of the form is saved', () => {
  const unread = new Set(Object.keys(entered({})));
  const watched = new Proxy(entered({ address: '5 Oak Rd', lat: 1, lng: 2 }), {
    get(values, name) {
      unread.delete(String(name));
      return Reflect.get(values, name);
    },
  });
  toClientRecord(watched, ALL);
  expect([...unread]).toEqual([]);
});

test('an edit names only what was changed, with what belongs to that', () => {
  const client = {
    id: 'ada',
    name: 'Ada',
    phone: '0412 555',
    address_text: '5 Oak Rd',
    lat: 1,
    lng: 2,
    pass_fees: null,
  };
  const changes = (values: Partial<ClientValues>) =>
    changedClientColumns(client, { ...valuesOfClient(client), ...values }, ALL);
  expect(changes({ notes: 'Dog' })).toEqual({ notes: 'Dog' });
  expect(changes({ address: '5A Oak Rd' })).toEqual({
    address_text: '5A Oak Rd',
    lat: 1,
    lng: 2,
  });
});

test('stored numbers may be plain texts, and keep what the form does not know', () => {
  const phones = [{ ...entry('02 1'), extension: '7' }, '0412 555'];
  const values = valuesOfClient({ phones, phone: '0412555', use_whatsapp: true });
  expect(toClientRecord(values, ALL).phones).toEqual([
    { ...entry('021'), extension: '7' },
    { label: 'Personal', phone: '0412555', is_default: true, use_whatsapp: true },
  ]);
});
