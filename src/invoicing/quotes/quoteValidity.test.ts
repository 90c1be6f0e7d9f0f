import { expect, test } from 'vitest';
import { formatQuoteDay, initialValidityChoice, validityColumns } from './quoteValidity';

test.each([
  ['a new quote takes the default', null, 30, 30],
  ['a default stored as text', null, '14', 14],
  ['a default of more than a year', null, 400, 'none'],
  ['its own last day', { valid_until: '2025-05-01T00:00:00Z' }, 30, 'keep'],
  ['a day that no calendar has', { status: 'draft', valid_until: '2025-02-30' }, 30, 30],
  ['no expiry was chosen', { status: 'draft', valid_days: 0 }, 30, 'none'],
  ['sent without a day', { status: 'sent' }, 30, 'none'],
] as const)('the first choice: %s', (_case, quote, businessDefault, choice) => {
  expect(initialValidityChoice(quote, businessDefault)).toBe(choice);
});

test.each([
  ['keep', null],
  ['none', { valid_until: null, valid_days: 0 }],
  [400, { valid_until: null, valid_days: 0 }],
  [14, { valid_until: '2026-01-08', valid_days: 14 }],
] as const)('what the choice %s writes', (choice, columns) => {
  expect(validityColumns(choice, '2025-12-25')).toEqual(columns);
});

test.each([
  ['2025-12-31', 'Wed 31 Dec'],
  ['2026-01-08', 'Thu 8 Jan 2026'],
  ['soon', 'soon'],
])('%s reads %s', (day, words) => {
  expect(formatQuoteDay(day, 'en-AU', '2025-12-25')).toBe(words);
});
