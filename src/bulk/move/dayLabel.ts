import { isIsoDay } from '@/core/businessDay';
import { shortDay } from '@/i18n/dates';

/** "Mon 3 Feb". A text that is no day comes back unchanged. */
export const dayLabel = (day: string): string => (isIsoDay(day) ? shortDay(day) : day);
