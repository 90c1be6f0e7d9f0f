/** "Lunes" for "lunes": Spanish writes days and months in lower case, except at the start of a line. */
export const capitalized = (words: string): string => words.charAt(0).toUpperCase() + words.slice(1);
