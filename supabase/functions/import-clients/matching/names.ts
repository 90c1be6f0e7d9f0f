import { wordsOf } from '../words.ts';

const TITLES = new Set(wordsOf('mr mrs ms miss dr sr sra srta and y the'));

/** Sorted, so that "Hart, Elsie" equals "Mrs Elsie Hart". */
export function nameWords(name: string): string[] {
  const words = wordsOf(name).filter((word) => !TITLES.has(word));
  return words.length ? words.toSorted() : [name];
}

/** Whether both may be the same name, with words left out, cut short or misspelt: "Zed Young" and "Z Yuong". */
export function areSimilar(a: string[], b: string[]): boolean {
  const [few, many] = a.length <= b.length ? [a, b] : [b, a];
  const sharesAWord = few.some((word) => word.length > 1 && many.some((other) => isNear(word, other)));
  return (
    sharesAWord && few.every((word) => many.some((other) => isNear(word, other) || isStart(word, other)))
  );
}

const isStart = (a: string, b: string) => a.startsWith(b) || b.startsWith(a);

/** Equal except for a slip in one place, such as two letters swapped or "ñ" read as "fi". */
function isNear(a: string, b: string): boolean {
  const shorter = Math.min(a.length, b.length);
  if (a === b || shorter < 4) return a === b;
  let start = 0;
  while (start < shorter && a[start] === b[start]) start++;
  let end = 0;
  while (start + end < shorter && a.at(-1 - end) === b.at(-1 - end)) end++;
  return Math.max(a.length, b.length) - start - end <= (shorter > 4 ? 2 : 1);
}
