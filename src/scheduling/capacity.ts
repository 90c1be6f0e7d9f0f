import { Colors } from '@/app/ui/theme';
import { t, type TextKey } from '@/i18n/messages';

/** The working minutes of a weekday for which the business has set none */
export const USUAL_DAY_MINUTES = 400;

/** Working minutes by weekday; 0 is Sunday. Days off have minutes too. A missing weekday has `USUAL_DAY_MINUTES`. */
export type MinutesByWeekday = Readonly<Partial<Record<number, number>>>;

export interface DayCapacity {
  bookedMinutes: number;
  maxMinutes: number;
  remainingMinutes: number;
  /** "Plenty of room" */
  phrase: string;
  color: string;
}

export const getMaxMinutesForDay = (capacity: MinutesByWeekday | null | undefined, weekday: number): number =>
  capacity?.[weekday] ?? USUAL_DAY_MINUTES;

export function getDayCapacity(bookedMinutes: number, maxMinutes = USUAL_DAY_MINUTES): DayCapacity {
  const [phrase, color] = fillLevel(bookedMinutes, maxMinutes);
  const remainingMinutes = Math.max(maxMinutes - bookedMinutes, 0);
  return { bookedMinutes, maxMinutes, remainingMinutes, phrase: t(phrase), color: Colors[color] };
}

function fillLevel(booked: number, max: number): [phrase: TextKey, color: keyof typeof Colors] {
  if (booked === 0)
    return max > 0 ? ['home.capacityWideOpen', 'success'] : ['home.capacityClosed', 'textMuted'];
  if (booked > max) return ['home.capacityOvertime', 'danger'];
  const share = max > 0 ? booked / max : 0;
  if (share >= 1) return ['home.capacityMaxedOut', 'danger'];
  if (share >= 0.95) return ['home.capacityNearlyFull', 'danger'];
  if (share >= 0.75) return ['home.capacityRunningHot', 'warning'];
  if (share >= 0.5) return ['home.capacitySolidDay', 'warning'];
  return ['home.capacityPlentyOfRoom', 'success'];
}

/** "1h 30m" */
export function formatHours(minutes: number): string {
  const whole = Math.round(minutes);
  if (!(whole > 0 && whole < Infinity)) return '0m';
  const hours = Math.floor(whole / 60);
  return [hours && `${hours}h`, whole % 60 && `${whole % 60}m`].filter(Boolean).join(' ');
}
