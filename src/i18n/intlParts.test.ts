import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { installIntlPartsRepair, intlPartsRepairState, uninstallIntlPartsRepair } from './intlParts';

const platform = Intl.DateTimeFormat;
const { prototype } = platform;
const split: Intl.DateTimeFormat['formatToParts'] = Reflect.get(prototype, 'formatToParts');
const AT = Date.UTC(2026, 2, 3, 13, 5, 9);

type Part = Intl.DateTimeFormatPart;

/** Makes the platform's `formatToParts` lose parts. */
function breakSplit(change: (parts: Part[]) => Part[]) {
  prototype.formatToParts = function (date) {
    return change(split.call(this, date));
  };
}
const isLost = ({ type }: Part) => !['literal', 'day', 'hour'].includes(type);

// Node's `format` and `formatToParts` differ in the kind of their white space.
const plain = (text: string) => text.replace(/\s/g, ' ');
const textOf = (parts: Part[]) => plain(parts.map(({ value }) => value).join(''));
const fieldsOf = (parts: Part[]) =>
  Object.fromEntries(
    parts.filter(({ type }) => type !== 'literal').map(({ type, value }) => [type, plain(value)]),
  );

beforeEach(uninstallIntlPartsRepair);
afterEach(() => {
  uninstallIntlPartsRepair();
  prototype.formatToParts = split;
});

describe.each([
  [
    'that give most parts as literals',
    () => breakSplit((parts) => parts.map((part) => (isLost(part) ? { ...part, type: 'literal' } : part))),
  ],
  ['that drop most parts', () => breakSplit((parts) => parts.filter((part) => !isLost(part)))],
  ['that know no parts', () => Reflect.deleteProperty(prototype, 'formatToParts')],
])('on phones %s', (_phones, breakPlatform) => {
  test.each<[string, Intl.DateTimeFormatOptions]>([
    ['en-AU', { weekday: 'short', day: 'numeric', month: 'short' }],
    ['en-US', { year: 'numeric', month: 'numeric', day: 'numeric' }],
    ['en-AU', { hour: 'numeric', minute: '2-digit', second: '2-digit', hour12: true, timeZoneName: 'short' }],
    ['en-GB', { hour: 'numeric', minute: '2-digit' }],
    ['es-419', { weekday: 'short', day: 'numeric', month: 'short', hour: 'numeric', hour12: true }],
    ['es-419', { month: 'long', year: 'numeric' }],
    ['es-ES', { era: 'short', year: 'numeric', hour: 'numeric', hour12: true }],
  ])('a date for %s with %j has all its parts, which make up its text', (locale, options) => {
    const complete = split.call(new Intl.DateTimeFormat(locale, options), AT);
    breakPlatform();
    installIntlPartsRepair();

    const formatter = new Intl.DateTimeFormat(locale, options);
    const parts = formatter.formatToParts(AT);
    expect(fieldsOf(parts)).toEqual(fieldsOf(complete));
    expect(textOf(parts)).toBe(plain(formatter.format(AT)));
  });
});

test('a platform with all parts is left as it is, and repaired by force answers the same', () => {
  expect(installIntlPartsRepair()).toBeUndefined();
  expect(intlPartsRepairState()).toBeUndefined();
  expect(Intl.DateTimeFormat).toBe(platform);

  const broken = { weekday: false, month: false, dayPeriod: false, numeric: false };
  expect(installIntlPartsRepair(true)).toEqual(broken);
  expect(intlPartsRepairState()).toEqual({ broken, ctor: true });
  // The "de" of "marzo de 2026" passes for a day.
  const formatter = new Intl.DateTimeFormat('es-419', { month: 'long', year: 'numeric' });
  expect(formatter).toBeInstanceOf(platform);
  expect(formatter.formatToParts(AT)).toEqual(split.call(formatter, AT));

  uninstallIntlPartsRepair();
  expect(Intl.DateTimeFormat).toBe(platform);
  expect(Reflect.get(prototype, 'formatToParts')).toBe(split);
});
