import { t, tPlural } from '@/i18n/messages';

/** How long ago, such as "5 minutes ago". The phone's engine has no `Intl.RelativeTimeFormat`. */
export function whenText(moment: string | null, now = Date.now()): string {
  const minutes = Math.floor((now - Date.parse(moment ?? '')) / 60_000);
  if (Number.isNaN(minutes)) return '';
  if (minutes < 1) return t('bankFeed.whenNow');
  if (minutes < 60) return tPlural('bankFeed.whenMinutes', minutes);
  const hours = Math.floor(minutes / 60);
  return hours < 24
    ? tPlural('bankFeed.whenHours', hours)
    : tPlural('bankFeed.whenDays', Math.floor(hours / 24));
}
