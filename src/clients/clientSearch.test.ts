import { expect, test } from 'vitest';
import { clientMatchTier, filterClientsByQuery, readClientPhones } from './clientSearch';

const clients = [
  { name: 'Joanne Park', address_text: '12 Hill Rd' },
  { name: 'Bo', email: 'ann@hill.test', phone: '04 1255 5111' },
  { name: 'ANNA', invoice_email: 'Bills@firm.test', address_text: '3 Bay St' },
  { name: 'Cy', phones: [{ phone: '+61 (0)499 000' }, '555-77'], address_text: '4 Bay St' },
];

test.each([
  ['a name hides an e-mail address', ' Ann ', ['Joanne Park', 'ANNA']],
  ['an e-mail address hides a street', 'hill', ['Bo']],
  ['the address for invoices', 'bills@', ['ANNA']],
  ['digits, however they are grouped', '412', ['Bo']],
  ['further phones', '+61 04', ['Cy']],
  ['a letter makes it no phone number', '04a', []],
  ['nor do signs without digits find every phone', '-', ['Cy']],
  ['a street', 'bay st', ['ANNA', 'Cy']],
])('%s', (_case, query, names) => {
  expect(filterClientsByQuery(clients, query).map(({ name }) => name)).toEqual(names);
});

test.each([
  ['no accents', 'jose nunez', 'José Núñez'],
  ['a computer’s apostrophe', "o'brien", 'Pat O’Brien'],
  ['a phone’s apostrophe', 'd’arcy', "Sue D'Arcy"],
])('a client is found by %s', (_case, query, name) => {
  const others = [{ name: 'José Núñez' }, { name: 'Pat O’Brien' }, { name: "Sue D'Arcy" }];
  expect(filterClientsByQuery(others, query)).toEqual([{ name }]);
});

test.each([
  ['0412 555 111', '+61412555111', true],
  ['07700 900123', '+44 (0)7700 900123', true],
  ['021 123 456', '+64 21 123 456', true],
  ['03 123 4567', '+6431234567', true],
  ['(212) 555-0100', '+1 212 555 0100', true],
  ['(212) 555-0100', '(312) 555-0100', false],
  ['0412 555 111', '+61 413 555 111', false],
])('%s and %s are the same number: %s', (home, abroad, isSame) => {
  expect(filterClientsByQuery([{ phone: home }], abroad)).toHaveLength(Number(isSame));
  expect(filterClientsByQuery([{ phone: abroad }], home)).toHaveLength(Number(isSame));
});

test('without a query everybody matches', () => {
  expect(filterClientsByQuery(clients, '  ')).toBe(clients);
  expect(clientMatchTier({}, null)).toBe('name');
});

test('of stored phones only the usable ones are read', () => {
  const stored = [' 1', ' ', null, 2, ['3'], { phone: 4 }, { phone: '5', label: 'Work', is_default: true }];
  expect(readClientPhones([...stored, { phone: '6', label: 1, use_whatsapp: 'yes' }])).toEqual([
    { phone: ' 1', is_default: false, use_whatsapp: false },
    { phone: '5', label: 'Work', is_default: true, use_whatsapp: false },
    { phone: '6', is_default: false, use_whatsapp: false },
  ]);
  expect(readClientPhones('0400')).toEqual([]);
});
