import type { en } from './catalog/en';
import { catalogs as siteCatalogs } from './catalog/ofSite';
import { type Frequency, isFrequency } from '../../supabase/functions/_shared/frequencies';
import { type Language, SUPPORTED_LANGUAGES } from '../../supabase/functions/_shared/language';
import { fill, type MessageParams } from '../../supabase/functions/_shared/sentences';

export { type Language, type MessageParams, SUPPORTED_LANGUAGES };

type Texts = { readonly [name: string]: string | Texts };

/** The dotted path of every `Leaf` in a group of texts. */
type PathsTo<Leaf, Group> = {
  [Name in keyof Group & string]: Group[Name] extends Leaf
    ? Name
    : Group[Name] extends string
      ? never
      : `${Name}.${PathsTo<Leaf, Group[Name]>}`;
}[keyof Group & string];

/** The key of a text. If it depends on a value, take it from a table of whole keys: `Record<Kind, TextKey>`. */
export type TextKey = PathsTo<string, typeof en>;

export type PluralKey = PathsTo<{ one: string; other: string }, typeof en>;

let catalogs: Record<Language, Texts> = siteCatalogs;

/** Replaces the texts of the client pages with all texts. Call it before the first lookup. */
export const setCatalogs = (all: typeof catalogs) => void (catalogs = all);

let language: Language = 'en';

export const getLanguage = (): Language => language;

/** Changes only the lookup; `setLanguage` also tells the screens and the device. */
export function setLookupLanguage(next: Language): void {
  language = next;
}

/** The text of a dotted key in the current language, else in English, else the key itself. */
export function t(key: TextKey, params?: MessageParams): string {
  const text = lookUp(key);
  if (text === undefined) return key;
  return params ? filled(text, params) : text;
}

/** For a reader whose language isn't known here. */
export const tInEnglish = (key: TextKey, params: MessageParams = {}): string =>
  fill(find(catalogs.en, key.split('.')) ?? key, params);

/** Runs `write` with English texts, such as for a file with English columns for the accountant. */
export function inEnglish<Answer extends string | object>(write: () => Answer): Answer {
  const before = language;
  language = 'en';
  try {
    return write();
  } finally {
    language = before;
  }
}

/** The `one` text for a count of exactly 1, else the `other` text, with `{count}` filled in. */
export function tPlural(key: PluralKey, count: number, params?: MessageParams): string {
  const form = `${key}.${count === 1 ? 'one' : 'other'}`;
  const text = lookUp(form);
  return text === undefined ? form : filled(text, { count, ...params });
}

const PERSONAL = /\{(?:names?|clients?|who|person|payer|address|place|email|phone)\}/;
const MOST_REMEMBERED = 500;
/** The latest texts that name somebody, each with its template. */
const personalTexts = new Map<string, string>();

function filled(text: string, params: MessageParams): string {
  const shown = fill(text, params);
  if (!PERSONAL.test(text)) return shown;
  personalTexts.delete(shown);
  personalTexts.set(shown, text);
  if (personalTexts.size > MOST_REMEMBERED) personalTexts.delete(personalTexts.keys().next().value!);
  return shown;
}

/** A text that was shown, for the diagnostics: "{name}" stands in place of the client's name. */
export function withoutPersons(shown: string): string {
  // The newest first, as a text can contain an earlier one.
  return [...personalTexts].reduceRight(
    (rest, [text, unfilled]) => rest.replaceAll(text, () => unfilled),
    shown,
  );
}

/** For recognising a text that was stored while another language may have been in use. */
export const inEveryLanguage = (key: TextKey): string[] =>
  SUPPORTED_LANGUAGES.flatMap((each) => find(catalogs[each], key.split('.')) ?? []);

const FREQUENCY_KEYS: Record<Frequency, TextKey> = {
  Daily: 'frequency.daily',
  Weekly: 'frequency.weekly',
  Fortnightly: 'frequency.fortnightly',
  '3 Weekly': 'frequency.threeWeekly',
  'Monthly (4w)': 'frequency.monthly4w',
  '6 Weekly': 'frequency.sixWeekly',
  'Bi-Monthly (8w)': 'frequency.biMonthly',
  Quarterly: 'frequency.quarterly',
  '6 Months': 'frequency.sixMonths',
};

export const frequencyLabel = (stored?: string | null): string =>
  isFrequency(stored) ? t(FREQUENCY_KEYS[stored]) : (stored ?? '');

function lookUp(key: string): string | undefined {
  const path = key.split('.');
  return find(catalogs[language], path) ?? find(catalogs.en, path);
}

function find(texts: Texts, path: readonly string[]): string | undefined {
  let node: string | Texts | undefined = texts;
  for (const name of path) {
    if (typeof node !== 'object' || !Object.hasOwn(node, name)) return undefined;
    node = node[name];
  }
  return typeof node === 'string' ? node : undefined;
}
