/** The words and numbers of a text, in lower case and without accents or marks: "O'Núñez-Lee" is onunez, lee. */
export function wordsOf(text: string): string[] {
  const bare = text.normalize('NFKD').replace(/[\p{M}'’]/gu, '');
  return bare.toLowerCase().match(/[\p{L}\d]+/gu) ?? [];
}

export const plain = (text: string): string => wordsOf(text).join(' ');

/** Of items with the same key, keeps the first. */
export function distinct<T>(items: readonly T[], keyOf: (item: T) => unknown = (item) => item): T[] {
  const seen = new Set<unknown>();
  return items.filter((item) => !seen.has(keyOf(item)) && seen.add(keyOf(item)));
}
