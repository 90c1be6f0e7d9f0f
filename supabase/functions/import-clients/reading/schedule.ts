import type { Entry } from '../records.ts';
import type { VisitPattern } from '../wire.ts';
import { plain } from '../words.ts';

const WEEKDAYS = [
  /\b(?:sun|sundays?|domingos?)\b/, // not "dom", which is rather a name
  /\b(?:mon|mondays?|lun|lunes)\b/,
  /\b(?:tues?|tuesdays?|mar|martes)\b/,
  /\b(?:weds?|wednesdays?|mie|miercoles)\b/,
  /\b(?:thu|thurs?|thursdays?|jue|jueves)\b/,
  /\b(?:fri|fridays?|vie|viernes)\b/,
  /\b(?:sat|saturdays?|sab|sabados?)\b/,
];

/** Longer wordings first: "bi weekly" holds "weekly". */
const FREQUENCIES: [RegExp, number][] = [
  [
    /\b(?:fortnight(?:ly)?|f ?n(?:ightly)?|bi ?weekly|(?:other|second|2nd) week|alt(?:ernate)?|quincenal(?:mente)?)\b/,
    14,
  ],
  [/\b(?:bi ?monthly|bimestral)\b/, 56],
  [/\b(?:quarterly|trimestral)\b/, 91],
  [/\b(?:half yearly|semestral)\b/, 182],
  [/\b(?:monthly|month|mensual(?:mente)?|mes)\b/, 28],
  [/\b(?:weekly|wkly|week|semanal(?:mente)?|semana)\b/, 7],
];
/** "2 weekly" or "10 days", but not "45 weekly", which is a price. */
const COUNTED =
  /\b(?!(?:[2-9]|\d\d)\d ?(?:week|month)ly)([1-9]\d{0,2}) ?(?:(days?|dias?|d)|(weekly|weeks?|wkly|wks?|semanas?|w)|monthly|months?|mes(?:es)?)\b/;
const NUMBER_WORDS: Record<string, string> = {
  two: '2',
  three: '3',
  four: '4',
  six: '6',
  eight: '8',
  dos: '2',
  tres: '3',
};
const NUMBER_WORD = new RegExp(`\\b(?:${Object.keys(NUMBER_WORDS).join('|')})\\b`);
const FILLERS = /\b(?:every|each|on|run|cada|los|el|todos)\b/g;

/**
 * Reads a text that only says when, such as "Mondays, every 2 weeks". Null for any other, such as "never on Monday".
 */
export function parseSchedule(text: string): VisitPattern | null {
  // A price, as in "$50/month"
  if (/\p{Sc}\d/u.test(text)) return null;
  const words = plain(text)
    .replace(/(?<=monthly) [48]w/, '')
    .replace(NUMBER_WORD, (word) => NUMBER_WORDS[word]!);
  const day = WEEKDAYS.findIndex((pattern) => pattern.test(words));
  const [frequency, frequency_days] = frequencyIn(words) ?? ['', null];
  const rest = words.replace(frequency, '').replace(WEEKDAYS[day] ?? '', '');
  if (rest.replace(FILLERS, '').trim() || (day < 0 && !frequency_days)) return null;
  return { weekday: day < 0 ? null : day, frequency_days };
}

function frequencyIn(words: string): [RegExp, number] | undefined {
  const [, count, days, weeks] = COUNTED.exec(words) ?? [];
  if (!count) return FREQUENCIES.find(([pattern]) => pattern.test(words));
  if (days || weeks) return [COUNTED, Number(count) * (weeks ? 7 : 1)];
  // An import counts a month as four weeks, but a quarter as thirteen.
  return [COUNTED, Number(count) % 3 ? Number(count) * 28 : (Number(count) / 3) * 91];
}

/** `words`: the frequency as the source writes it. */
export function fillSchedule(target: Entry, { weekday, frequency_days }: VisitPattern, words?: string): void {
  target.weekday ??= weekday;
  target.frequency_days ??= frequency_days;
  if (frequency_days) target.howOften ??= words;
}
