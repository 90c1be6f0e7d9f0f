/** For ids, days and clock times, whose order doesn't depend on the language. */
export const compareTexts = (a: string, b: string): number => Number(a > b) - Number(a < b);
