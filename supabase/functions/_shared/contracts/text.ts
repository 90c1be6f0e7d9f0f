import { withSingleStops } from '../sentences.ts';

type Text = string | null | undefined;

/** Puts a text on one line and trims it. Other values become an empty text. */
export const tidy = (text: unknown): string =>
  typeof text === 'string' ? text.replace(/\s+/g, ' ').trim() : '';

/** The lines of a list that somebody typed, without the blank ones. */
export const linesOf = (text: unknown): string[] =>
  typeof text === 'string' ? text.split(/\r?\n/).map(tidy).filter(Boolean) : [];

export const contactLine = (...items: Text[]): string => items.map(tidy).filter(Boolean).join(' · ');

/** The same sentence in both languages of contracts. */
export type Wording = [english: string, spanish: string];

/** Chooses the words of a contract's language, which is English unless it is Spanish. */
export const wordsIn =
  (language: Text) =>
  (...[english, spanish]: Wording): string =>
    withSingleStops(language === 'es' ? spanish : english);
