/** "Lunes" for "lunes": Spanish writes its days and months small, but not at the start of a line. */
export const capitalized = (words: string): string => words.charAt(0).toUpperCase() + words.slice(1);
