import { expect, test } from 'vitest';
import { makeLineId } from './lineItems';
import {
  buildTemplateFromLines,
  cadenceCaption,
  parseTemplate,
  peakVisitPrice,
  type RecurringTemplate,
  resolveTemplateAt,
  templateToLines,
} from './recurringTemplate';

/** Mowing takes 30 minutes and costs 40. At visits 1, 4, 7..., the hedge takes 20 minutes more and costs 25 more. */
const template: RecurringTemplate = {
  base: { price: 40, duration_minutes: 30 },
  items: [{ description: 'Hedge', price: 25, duration_minutes: 20, every_n_visits: 3, start_at_visit: 1 }],
};
const lines = templateToLines(template, 'Mow', makeLineId);

test.each([
  [1, 65, 50],
  [2, 40, 30],
  [4, 65, 50],
])('visit %i costs %i and takes %i minutes', (visit, price, minutes) => {
  expect(resolveTemplateAt(template, visit)).toMatchObject({ price, duration_minutes: minutes });
  expect(peakVisitPrice(template)).toBe(65);
});

test.each([3, 4])('opening and saving visit %i changes nothing', (visit) => {
  const { duration_minutes } = resolveTemplateAt(template, visit);
  expect(buildTemplateFromLines(lines, duration_minutes, visit)).toEqual(template);
});

test('an extra added at visit 7 begins there, and its minutes were not in the length yet', () => {
  const added = { ...lines[1]!, start_at_visit: null };
  const built = buildTemplateFromLines([lines[0]!, added], 30, 7);
  expect(built).toMatchObject({ base: { duration_minutes: 30 }, items: [{ start_at_visit: 7 }] });
});

test('extras of every visit need no template', () => {
  expect(buildTemplateFromLines([lines[0]!, { ...lines[1]!, every_n_visits: 1 }], 30, 1)).toBeNull();
});

test.each([
  ['no record', 'Mow'],
  ['no base', { base: 5, items: [] }],
  ['no list', { base: {}, items: {} }],
  ['an extra without a name', { base: {}, items: [{ description: ' ' }] }],
  ['a hole', { base: {}, items: [null] }],
])('a stored template that is broken counts as none: %s', (_case, stored) => {
  expect(parseTemplate(stored)).toBeNull();
});

test('stored figures are brought into range', () => {
  const extra = {
    description: 'Hedge',
    price: '12.345',
    duration_minutes: -5,
    every_n_visits: 2.5,
    start_at_visit: 0,
  };
  expect(parseTemplate({ base: {}, items: [extra] })).toEqual({
    base: { price: 0, duration_minutes: 0 },
    items: [
      { description: 'Hedge', price: 12.35, duration_minutes: 0, every_n_visits: 3, start_at_visit: 1 },
    ],
  });
});

test.each([
  [1, 'Weekly', null],
  [3, 'Weekly', '≈ every 3 weeks'],
  [3, 'Daily', '≈ every 3 days'],
  [2, 'Monthly', '≈ every 2 months'],
  [2, 'Quarterly', '≈ every 26 weeks'],
  [2, 'Sometimes', null],
])('every %i visits of a %s job', (count, frequency, caption) => {
  expect(cadenceCaption(count, frequency)).toBe(caption);
});
