import { expect, test } from 'vitest';
import { isMissingClockColumn, withoutClockColumns } from './clockColumns';

test.each([
  ['named in the message', { code: '42703', message: 'column "source" does not exist' }, true],
  ['named in the hint alone', { code: 'PGRST204', hint: 'Add auto_clock_out' }, true],
  ['another column', { code: '42703', message: 'column "lead_source" does not exist' }, false],
  ['another refusal', { code: '23505', message: 'source' }, false],
  ['none', null, false],
])('a missing column: %s', (_case, failure, expected) => {
  expect(isMissingClockColumn(failure)).toBe(expected);
});

test('an entry for an older database keeps all other columns', () => {
  const entry = { user_id: 'tom', clock_out: null, source: 'manual', auto_clock_out: false };
  expect(withoutClockColumns(entry)).toEqual({ user_id: 'tom', clock_out: null });
});
