import { expect, test } from 'vitest';
import { aClient } from '../../tests/support/records.ts';
import { t } from '@/i18n/messages';
import { keptIfSame, matchHint, owedAmounts } from './clientLists';

const hal = aClient({
  name: 'Hal Cook',
  email: 'home@mail.example',
  invoice_email: 'bills@mail.example',
  phone: '0412 555 200',
  phones: ['02 9000 1111'],
  address_text: '12 Elm St',
});

test.each([
  ['', null],
  ['COOK', null],
  ['mail', 'Email: home@mail.example'],
  ['bills', 'Invoice email: bills@mail.example'],
  ['0412555', 'Phone: 0412 555 200'],
  ['(02) 90', 'Phone: 02 9000 1111'],
  ['12 elm', 'Address: 12 Elm St'],
])('the hint for the search "%s"', (query, expected) => {
  const hint = matchHint(hal, query);
  expect(hint && t(hint.key, hint.params)).toBe(expected);
});

test('invoices that cancel out leave nothing owed', () => {
  const owed = [0.1, 0.2, null, -0.3].map((amount) => ({ client_id: 'hal', amount }));
  expect([...owedAmounts([...owed, { client_id: null, amount: 5 }])]).toEqual([['hal', 0]]);
});

test.each([
  ['the same again', { phones: ['02 9000 1111'] }, true],
  ['another number in the list', { phones: ['02 9000 2222'] }, false],
  ['a change that waits', { _dirty: true }, false],
])('a load that brings %s', (_case, change, isKept) => {
  const shown = [hal];
  expect(keptIfSame(shown, [{ ...hal, ...change }]) === shown).toBe(isKept);
});
