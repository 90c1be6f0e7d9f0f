import { withSingleStops } from '../sentences.ts';

type Text = string | null | undefined;

/** Puts a text on one line and trims it. Other values become an empty text. */
export const tidy = (text: unknown): string =>
  typeof text === 'string' ? text.replace(/\s+/g, ' ').trim() : '';

export const linesOf = (text: unknown): string[] =>
  typeof text === 'string' ? text.split(/\r?\n/).map(tidy).filter(Boolean) : [];

export const contactLine = (...items: Text[]): string => items.map(tidy).filter(Boolean).join(' · ');

export type Wording = [english: string, spanish: string];

export const wordsIn =
  (language: Text) =>
  (...[english, spanish]: Wording): string =>
    withSingleStops(language === 'es' ? spanish : english);
