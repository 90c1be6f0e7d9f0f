/** For texts whose order doesn't depend on the language, such as ids and days. */
export const compareTexts = (a: string, b: string): number => Number(a > b) - Number(a < b);
