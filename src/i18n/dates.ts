import { getDateLocale } from './locale';

/** "Thu 10 Apr" on the phone's calendar, or an empty text for what is no date. */
export function shortDate(moment: string): string {
  const date = new Date(moment);
  if (Number.isNaN(date.getTime())) return '';
  const parts = new Intl.DateTimeFormat(getDateLocale(), {
    weekday: 'short',
    day: 'numeric',
    month: 'short',
  }).formatToParts(date);
  return ['weekday', 'day', 'month'].map((type) => parts.find((part) => part.type === type)?.value).join(' ');
}
