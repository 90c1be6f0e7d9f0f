import { Temporal } from 'temporal-polyfill';
import { resolveBusinessTz } from '@/core/businessDay';
import { clockTime, dayInWords } from '@/i18n/dates';
import { getDateLocale } from '@/i18n/locale';

// Formats the times of messages, in the business's zone. An invalid time gives an empty text.

const DAY = { weekday: 'short', day: 'numeric', month: 'short' } as const;

function inBusinessZone(at: string): Temporal.ZonedDateTime | null {
  try {
    return Temporal.Instant.from(at).toZonedDateTimeISO(resolveBusinessTz());
  } catch {
    return null;
  }
}

const timeOf = (moment: Temporal.ZonedDateTime) => clockTime(moment.toPlainTime().toString());

function inWords(at: string, day: Intl.DateTimeFormatOptions): string {
  const moment = inBusinessZone(at);
  if (!moment) return '';
  return `${dayInWords(moment.toPlainDate().toString(), day, getDateLocale())}, ${timeOf(moment)}`;
}

/** "Thu 10 Apr, 9:30 am" */
export const scheduledLabel = (at: string): string => inWords(at, DAY);

/** "Thu 10 Apr 2025, 9:30 am" */
export const messageTime = (at: string): string => inWords(at, { ...DAY, year: 'numeric' });

/** "9:30 am" for a reply of today, otherwise with the day. */
export function replyTime(at: string, now = new Date()): string {
  const moment = inBusinessZone(at);
  const today = inBusinessZone(now.toISOString());
  return moment && today?.toPlainDate().equals(moment.toPlainDate()) ? timeOf(moment) : scheduledLabel(at);
}
