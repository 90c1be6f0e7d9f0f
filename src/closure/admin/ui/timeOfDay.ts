import { getDateLocale } from '@/i18n/locale';

/** "7:05 am" of a moment, by the phone's clock */
export const timeOfDay = (moment: string): string =>
  new Date(moment).toLocaleTimeString(getDateLocale(), { hour: 'numeric', minute: '2-digit' });
