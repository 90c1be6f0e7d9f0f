import { useCurrentDay } from '@/app/ui/useCurrentDay';
import { nowIn } from '@/core/clock';

/**
 * The business's day, read again as soon as the app is back in front. The reload after a wake is too late: without a
 * signal, it can wait seconds for the session's check.
 */
export const useToday = (tzid: string): string => useCurrentDay(() => nowIn(tzid).toPlainDate().toString());
