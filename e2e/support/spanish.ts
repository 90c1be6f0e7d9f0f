import { es } from '../../src/i18n/catalog/es.ts';
import type { Phone } from './phone.ts';

interface Texts {
  readonly [name: string]: string | Texts;
}

const textsIn = (texts: Texts): string[] =>
  Object.values(texts).flatMap((text) => (typeof text === 'string' ? text.split('\n') : textsIn(text)));

const hasWords = (text: string) => /\p{L}{2}/u.test(text);

const hasGaps = (text: string) => text.includes('{');
const TEXTS = new Set(
  textsIn(es)
    .filter((text) => !hasGaps(text))
    .map((text) => text.toLowerCase()),
);
const PATTERNS = textsIn(es)
  .filter(hasGaps)
  .map((text) => text.split(/\{\w+\}/))
  .filter((parts) => parts.some(hasWords))
  .map((parts) => new RegExp(`^${parts.map((part) => RegExp.escape(part)).join('(.+)')}$`, 'iu'));

/** What stands between the texts in a line */
const MARKS = [/(?<=\.) /, '. ', ' · ', / +• +/, ', ', ': ', /(?=\/)/, / +(?=[(\d])/, /(?<=\d) +/];

/** Whether the catalogue has the text, and also what fills its placeholders. A joined text is checked part by part. */
const isSpanish = (text: string): boolean =>
  !hasWords(text) ||
  TEXTS.has(text.toLowerCase()) ||
  PATTERNS.some((pattern) => pattern.exec(text)?.slice(1).every(isSpanish)) ||
  MARKS.some((mark) => {
    const parts = text.split(mark);
    return parts.length > 1 && parts.every(isSpanish);
  });

const namesOf = (options: Intl.DateTimeFormatOptions, count: number) =>
  Array.from({ length: count }, (_, i) =>
    new Date(Date.UTC(2023, options.month ? i : 0, i + 1)).toLocaleDateString('es-419', {
      ...options,
      timeZone: 'UTC',
    }),
  );
const DATES = (['long', 'short'] as const).flatMap((length) => [
  ...namesOf({ month: length }, 12),
  ...namesOf({ weekday: length }, 7),
  'a.m.',
  'p.m.',
]);

/**
 * The screen's texts that aren't Spanish, also those for screen readers. `names` are the same in any language, such as
 * those of clients.
 */
export async function textsNotInSpanish(phone: Phone, names: string[] = []): Promise<string[]> {
  const texts = await phone.evaluate(() => {
    const named = [...document.querySelectorAll('[aria-label], [placeholder]')].filter((element) =>
      element.checkVisibility(),
    );
    const spoken = named.flatMap((element) => [element.ariaLabel, element.getAttribute('placeholder')]);
    return [...document.body.innerText.split('\n'), ...spoken];
  });
  // The longest first: a name can begin with another.
  const words = [...names, ...DATES]
    .sort((one, other) => other.length - one.length)
    .map((word) => RegExp.escape(word))
    .join('|');
  // Names become a digit, as texts with a placeholder need something there.
  const known = new RegExp(`(?<!\\p{L})(${words})(?!\\p{L})`, 'giu');
  return [...new Set(texts.map((text) => text?.trim() ?? ''))].filter(
    (text) => !isSpanish(text.replace(known, '0')) && !isSpanish(text),
  );
}
