import { getIsoDateInTz, isIsoDay } from '@/core/businessDay';

export interface ViewedDay {
  day: string;
  /** The day stays when the user comes back from another screen. */
  isPinned: boolean;
}

export type DayEvent =
  | { type: 'chosen'; day: string }
  /** Something else led there, such as a booking or the guide. */
  | { type: 'shown'; day: string }
  /** Today is asked for, or a night has passed. */
  | { type: 'toToday' }
  /** The screen is in front again. */
  | { type: 'returned' }
  /** The business's zone has changed, and today's date with it. */
  | { type: 'todayChanged'; formerToday: string };

/** `today` is the business's, at the moment of the event. */
export function viewedDayAfter(viewed: ViewedDay, event: DayEvent, today: string): ViewedDay {
  const at = (day: string, isPinned = viewed.isPinned) => ({ day, isPinned: isPinned && day !== today });
  switch (event.type) {
    case 'chosen':
      return at(event.day, true);
    case 'shown':
      return at(event.day);
    case 'toToday':
      return at(today);
    case 'returned':
      return at(viewed.isPinned ? viewed.day : today);
    case 'todayChanged':
      return at(viewed.day === event.formerToday ? today : viewed.day);
  }
}

/** The business's day of a date or timestamp; null for any other text. */
export function readDay(text: string, tzid: string): string | null {
  const day = text.slice(0, 10);
  if (!isIsoDay(day) || Number.isNaN(Date.parse(text))) return null;
  // A time without a zone is the business's own.
  return /T.*(Z|[+-]\d\d:?\d\d)$/i.test(text) ? getIsoDateInTz(tzid, text) : day;
}
