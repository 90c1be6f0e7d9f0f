/** For ids, days and clock times, whose order doesn't depend on the language. */
export const compareTexts = (a: string, b: string): number => Number(a > b) - Number(a < b);

let collator: Intl.Collator | undefined;

/** For people's names. One for all: phones take long to make a collator, and to sort a long list without one. */
export const compareNames = (a: string, b: string): number =>
  (collator ??= new Intl.Collator(undefined, { sensitivity: 'base' })).compare(a, b);
