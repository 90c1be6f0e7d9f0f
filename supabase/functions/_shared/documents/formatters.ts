import { clockTime } from '../clockTime.ts';
import type { Language } from '../language.ts';
import { round2Money } from '../money.ts';
import { getCurrencySymbol, getTaxConfig } from '../tax.ts';

export interface Formatters {
  /** "$1,250.00" */
  money: (amount: number) => string;
  /** "10 April 2025" of "2025-04-10" */
  day: (day: string) => string;
  /** "2:30 pm" of "14:30" */
  time: (time: string) => string;
}

/** Formats figures and dates as in the business's country. In Spanish, only the dates differ. */
export function formattersFor(country: string | null, language: Language = 'en'): Formatters {
  const locale = getTaxConfig(country).currencyLocale;
  const figures = new Intl.NumberFormat(locale, { minimumFractionDigits: 2 });
  const days = new Intl.DateTimeFormat(language === 'en' ? locale : language, {
    dateStyle: 'long',
    timeZone: 'UTC',
  });
  return {
    money(amount) {
      const rounded = round2Money(amount);
      return (rounded < 0 ? '-' : '') + getCurrencySymbol(country) + figures.format(Math.abs(rounded));
    },
    day: (day) => (Number.isNaN(Date.parse(day)) ? day : days.format(new Date(day))),
    time: (time) => clockTime(time, locale),
  };
}

export const trimmed = (value: unknown): string => (typeof value === 'string' ? value.trim() : '');

type Blank = false | null | undefined | '' | 0;

/** Removes empty items, so the list can contain `condition && item`. */
export const present = <T>(list: (T | Blank)[]): T[] => list.filter((member): member is T => !!member);
