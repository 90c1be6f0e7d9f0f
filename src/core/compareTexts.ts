/** For ids, days and clock times, whose order doesn't depend on the language. */
export const compareTexts = (a: string, b: string): number => Number(a > b) - Number(a < b);

/** For people's names. One for all: phones take long to make a collator, and to sort a long list without one. */
export const { compare: compareNames } = new Intl.Collator(undefined, { sensitivity: 'base' });
