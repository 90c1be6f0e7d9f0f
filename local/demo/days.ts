import type { Temporal } from 'temporal-polyfill';

/** Days around today, by their distance: 0 is today, -1 yesterday. */
export interface Days {
  date(day: number): string;
  /** The time on that day, `minute` minutes after 7:00. */
  moment(day: number, minute: number): string;
}

export function daysAround(today: Temporal.PlainDate, timeZone: string): Days {
  return {
    date: (day) => today.add({ days: day }).toString(),
    moment: (day, minute) =>
      today
        .add({ days: day })
        .toZonedDateTime({ timeZone, plainTime: '07:00' })
        .add({ minutes: minute })
        .toInstant()
        .toString(),
  };
}
