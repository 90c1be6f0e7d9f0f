import { expect, test } from 'vitest';
import { catalogs } from '../../../src/i18n/catalog/ofApp.ts';
import { dayAndMonthIn, TEXTS, textIn } from './pushTexts.ts';

test.each(['en', 'es'] as const)("notices are worded as in the app's catalogue: %s", (language) => {
  for (const key of Object.keys(TEXTS.en)) {
    expect(catalogs[language]).toHaveProperty(key, TEXTS[language][key] ?? 'missing');
  }
});

test.each([
  ['team.jobsAssignedBody', { count: 1 }, 'Te asignaron 1 trabajo.'],
  ['team.jobsAssignedBody', { count: 0 }, 'Te asignaron 0 trabajos.'],
  ['admin.jobsMovedTo', { count: 1, name: '{count}' }, 'Trabajos pasados a {count}: 1'],
  ['push.ofANewerApp', {}, undefined],
  ['constructor', {}, undefined],
])('%s with %o', (key, params, expected) => {
  expect(textIn('es', key, params)).toBe(expected);
});

test.each([
  ['en', 'AU', '10 April'],
  ['en', 'US', 'April 10'],
  ['es', 'US', '10 de abril'],
] as const)('a day in "%s" for a business in %s', (language, country, expected) => {
  expect(dayAndMonthIn(language, '2025-04-10', country)).toBe(expected);
});
