import { beforeEach, expect, test } from 'vitest';
import { frequencyLabel, lookUpIn, t, tPlural } from './messages';

beforeEach(() => lookUpIn('en'));

test.each([
  ['common.retry', undefined, 'Retry'],
  ['frequency', undefined, 'frequency'],
  ['common.retry.now', undefined, 'common.retry.now'],
  ['common.toString', undefined, 'common.toString'],
  ['manualTime.before', undefined, 'Before {name} · {time}'],
  ['manualTime.before', { name: '{time}', time: null }, 'Before {time} · {time}'],
  ['manualTime.before', { name: 0, time: '' }, 'Before 0 · '],
])('%s with %j says %j', (key, params, expected) => {
  expect(t(key, params)).toBe(expected);
});

test.each([
  [1, '1 job', '1 trabajo'],
  [0, '0 jobs', '0 trabajos'],
  [1.5, '1.5 jobs', '1.5 trabajos'],
  [-1, '-1 jobs', '-1 trabajos'],
])('%d is written as %s, or %s', (count, english, spanish) => {
  expect(tPlural('calendar.jobsCount', count)).toBe(english);
  lookUpIn('es');
  expect(tPlural('calendar.jobsCount', count)).toBe(spanish);
});

test('a count can be given already written; an unknown plural is told by its key', () => {
  expect(tPlural('calendar.jobsCount', 1200, { count: '1,200' })).toBe('1,200 jobs');
  expect(tPlural('calendar.unknown', 1)).toBe('calendar.unknown.one');
});

test.each([
  ['Monthly (4w)', 'Mensual (4 sem.)'],
  ['Every second Tuesday', 'Every second Tuesday'],
  [null, ''],
])('the frequency %j is shown in Spanish as %j', (stored, expected) => {
  lookUpIn('es');
  expect(frequencyLabel(stored)).toBe(expected);
});
