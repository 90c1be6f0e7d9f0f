import { withFullStop } from '../sentences.ts';
import {
  type MessagePlaceholder,
  type MessageTemplateType,
  type MessageVars,
  TEMPLATE_PLACEHOLDERS,
} from './templateTypes.ts';

// Owners type placeholders on a phone, so "{ Amount }" and "{{amount}}" count too. If the value is missing, a "#"
// before it is removed.
const PLACEHOLDER = /(#?)(\{+([^{}\r\n]*)\}+)/g;
const STRAY_BRACE = /\{[\w.-]*|[\w.-]*\}/g;
const WORDLESS_BRACKETS = /[ \t]*\([^()A-Za-z0-9\u00C0-\u024F]*\)/g;

// While a text is tidied, each value's name stands in its place between these two control characters.
const [OPEN, CLOSE] = ['\u0001', '\u0002'];
/** Where a value is missing. The words that lead to it are dropped too: "on my way to {address}" */
const MISSING = '\u0003';
const LEADING_WORDS =
  'to|at|for|in|from|by|of|near|around|about|approx|the|your|a|en|para|de|hacia|el|la|las|tu|su';
// "\b" would take the last letter of "día" for a word.
const GAP = new RegExp(`(?:(^|[^\\w\u00C0-\u024F])(?:(?:${LEADING_WORDS})[ \\t]+)+)?${MISSING}`, 'gi');
const MARKER = new RegExp(`${OPEN}(\\w+)${CLOSE}(\\.(?!\\.))?`, 'g');

/** One curly quote or long dash would cut a text's segments from 160 characters to 70. */
export const foldSmartPunctuation = (text: string): string =>
  text
    .replace(/[\u2018-\u201B\u2032]/g, "'")
    .replace(/[\u201C-\u201E\u2033]/g, '"')
    .replace(/[\u2013\u2014\u2212]/g, '-')
    .replace(/\u2026/g, '...')
    .replace(/[\u00A0\u2007\u202F]/g, ' ');

const CONTROLS = new RegExp(`[${OPEN}${CLOSE}${MISSING}]`, 'g');
const plain = (text: string) => foldSmartPunctuation(text.replace(CONTROLS, ''));
const textOf = (value?: string | number | null) => String(value ?? '').trim();

const placeholderOf = (type: MessageTemplateType, written: string) =>
  TEMPLATE_PLACEHOLDERS[type].find((name) => name === written.trim().toLowerCase());

/** Closes the gaps that missing values leave. */
const tidy = (text: string) =>
  text
    .replace(GAP, '$1')
    .replace(STRAY_BRACE, '')
    .replace(WORDLESS_BRACKETS, '')
    .replace(/[ \t]{2,}/g, ' ')
    .replace(/[ \t]+([,.!?;:])/g, '$1')
    .replace(/,\s*,/g, ',')
    .replace(/[ \t]+\n/g, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
    .replace(/^[,.;:!?\s-]+/, '');

/** The values go in last, so that the tidying never changes one. */
export function fillTemplate(text: string, type: MessageTemplateType, values: MessageVars): string {
  const marked = plain(text).replace(PLACEHOLDER, (_all, hash: string, _braced, written: string) => {
    const name = placeholderOf(type, written);
    return name && textOf(values[name]) ? hash + OPEN + name + CLOSE : MISSING;
  });
  return tidy(marked).replace(MARKER, (_marker, name: MessagePlaceholder, stop: string = '') =>
    withFullStop(plain(textOf(values[name])), stop),
  );
}

/** The placeholders in a text that its type can't fill, each once and as it is typed. */
export function findUnsupportedPlaceholders(type: MessageTemplateType, text?: string | null): string[] {
  const unsupported: string[] = [];
  const rest = (text ?? '').replace(PLACEHOLDER, (_all, _hash, braced: string, written: string) => {
    if (!placeholderOf(type, written)) unsupported.push(braced);
    return ' ';
  });
  return [...new Set([...unsupported, ...(rest.match(STRAY_BRACE) ?? [])])];
}
