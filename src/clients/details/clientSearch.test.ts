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
