/** Making a format takes far longer than using it, and the calendar shows the times of many visits. */
const formats = new Map<string, Intl.DateTimeFormat>();

function hourFormat(localeTag: string): Intl.DateTimeFormat {
  const format =
    formats.get(localeTag) ??
    new Intl.DateTimeFormat(localeTag, { hour: 'numeric', hour12: true, timeZone: 'UTC' });
  formats.set(localeTag, format);
  return format;
}

/** "7:05 am" of "07:05" or "07:05:00", with "am" and "pm" as the country writes them. Other texts stay. */
export function clockTime(time: string, localeTag: string): string {
  const [, hours, minutes] = /^([01]\d|2[0-3]):([0-5]\d)/.exec(time) ?? [];
  if (!hours) return time;
  // Only "am" or "pm" is taken from the format, as some browsers write noon in Britain as "0 pm". `formatToParts` isn't
  // used: on iPhones, it cuts "a.m." short.
  const half = hourFormat(localeTag)
    .format(Date.UTC(2025, 0, 1, Number(hours)))
    .replace(/^\d+\s*/, '');
  return `${Number(hours) % 12 || 12}:${minutes} ${half}`;
}
