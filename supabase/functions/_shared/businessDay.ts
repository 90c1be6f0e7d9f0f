import { mileageTz } from './zone.ts';

/** Making a format takes far longer than using it, and scheduled runs need the day for thousands of rows. */
const formats = new Map<string, Intl.DateTimeFormat>();

/** The calendar day at the business, as "2025-04-10". */
export function businessDayOf(
  { tzid, country }: { tzid: string | null; country: string | null },
  at = new Date(),
): string {
  const place = `${country} ${tzid}`;
  const format =
    formats.get(place) ??
    new Intl.DateTimeFormat('en', {
      timeZone: mileageTz(tzid, country) ?? 'UTC',
      year: 'numeric',
      month: '2-digit',
      day: '2-digit',
    });
  formats.set(place, format);
  const { year, month, day } = Object.fromEntries(
    format.formatToParts(at).map(({ type, value }) => [type, value]),
  );
  return `${year}-${month}-${day}`;
}

export const daysBetween = (from: string, to: string): number =>
  (Date.parse(to) - Date.parse(from)) / 86_400_000;

export const daysApart = (a: string, b: string): number => Math.abs(daysBetween(a, b));

export const daysAfter = (day: string, days: number): string =>
  new Date(Date.parse(day) + days * 86_400_000).toISOString().slice(0, 10);

/** "2025-04" of "2025-04-10" */
export const monthOf = (day: string): string => day.slice(0, 7);
