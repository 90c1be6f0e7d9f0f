import { getDateLocale } from '@/i18n/locale';

/** "6:00 AM" for "06:00" or "06:00:00", with the country's sign for the half of the day. */
export function formatAppointmentTime(time: string): string {
  const [, hours, minutes] = /^([01]\d|2[0-3]):([0-5]\d)/.exec(time) ?? [];
  if (!hours) return time;
  // Taken from the text: iPhones' parts end "a.m." at its first full stop.
  const half = new Intl.DateTimeFormat(getDateLocale(), { hour: 'numeric', hour12: true, timeZone: 'UTC' })
    .format(Date.UTC(2025, 0, 1, Number(hours)))
    .replace(/^\d+\s*/, '');
  return `${Number(hours) % 12 || 12}:${minutes} ${half}`;
}
