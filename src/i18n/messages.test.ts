import { beforeEach, expect, test } from 'vitest';
import { frequencyLabel, inEveryLanguage, setLookupLanguage, t, tInEnglish, tPlural } from './messages';

beforeEach(() => setLookupLanguage('en'));

test.each([
  ['common.retry', undefined, 'Retry'],
  ['manualTime.before', undefined, 'Before {name} · {time}'],
  ['manualTime.before', { name: '{time}', time: null }, 'Before {time} · {time}'],
  ['manualTime.before', { name: 0, time: '' }, 'Before 0 · '],
  ['contracts.sentEmail', { name: 'Smith & Co.' }, 'Contract emailed to Smith & Co.'],
] as const)('%s with %j says %j', (key, params, expected) => {
  expect(t(key, params)).toBe(expected);
});

test.each([
  [1, '1 job', '1 trabajo'],
  [0, '0 jobs', '0 trabajos'],
  [1.5, '1.5 jobs', '1.5 trabajos'],
  [-1, '-1 jobs', '-1 trabajos'],
])('%d is written as %s, or %s', (count, english, spanish) => {
  expect(tPlural('calendar.jobsCount', count)).toBe(english);
  setLookupLanguage('es');
  expect(tPlural('calendar.jobsCount', count)).toBe(spanish);
});

test('a count can be given already written', () => {
  expect(tPlural('calendar.jobsCount', 1200, { count: '1,200' })).toBe('1,200 jobs');
});

test('a key that names no text doesn’t compile, and is shown as it stands', () => {
  // @ts-expect-error misspelt
  expect(t('quickAdd.sginOut')).toBe('quickAdd.sginOut');
  // @ts-expect-error a group
  expect(t('frequency')).toBe('frequency');
  // @ts-expect-error below a text
  expect(t('common.retry.now')).toBe('common.retry.now');
  // @ts-expect-error what every object has
  expect(t('common.toString')).toBe('common.toString');
  // @ts-expect-error a plural needs its count
  expect(tInEnglish('calendar.jobsCount')).toBe('calendar.jobsCount');
  // @ts-expect-error no plural
  expect(tPlural('common.retry', 1)).toBe('common.retry.one');
  // @ts-expect-error misspelt
  expect(inEveryLanguage('common.rerty')).toEqual([]);
});

test.each([
  ['Monthly (4w)', 'Mensual (4 sem.)'],
  ['Every second Tuesday', 'Every second Tuesday'],
  [null, ''],
])('the frequency %j is shown in Spanish as %j', (stored, expected) => {
  setLookupLanguage('es');
  expect(frequencyLabel(stored)).toBe(expected);
});
