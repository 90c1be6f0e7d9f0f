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
  ['a number without its country’s code', '0412 555 111', 'José Núñez'],
  ['a number with its country’s code', '+61 499 000 222', 'Pat O’Brien'],
  ['another number that ends alike', '0413 555 111', undefined],
])('a client is found by %s', (_case, query, name) => {
  const others = [
    { name: 'José Núñez', phone: '+61412555111' },
    { name: 'Pat O’Brien', phone: '0499 000 222' },
    { name: "Sue D'Arcy" },
  ];
  expect(filterClientsByQuery(others, query).map((client) => client.name)).toEqual(name ? [name] : []);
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
