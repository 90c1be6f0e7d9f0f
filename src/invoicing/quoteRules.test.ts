import { expect, test } from 'vitest';
import { canBookQuote, canEditQuote, canRevertQuote } from './quoteRules';

const accepted = { accepted_at: '2026-03-01T08:00:00Z' };
const season = { quote_meta: { type: 'seasonal' } };

test.each([
  ['unanswered', {}, [true, false, false]],
  ['accepted', accepted, [false, true, true]],
  ['voided after its acceptance', { ...accepted, status: 'void' }, [false, false, false]],
  ['a season, also with damaged terms', season, [false, false, false]],
  ['an accepted season', { ...season, ...accepted }, [false, false, true]],
] as const)('editing, reverting and booking a quote: %s', (_case, fields, expected) => {
  const quote = { status: 'sent', accepted_at: null, quote_meta: null, ...fields } as const;
  expect([canEditQuote(quote), canRevertQuote(quote), canBookQuote(quote)]).toEqual(expected);
});
