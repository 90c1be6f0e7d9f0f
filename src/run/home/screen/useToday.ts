import { useCurrentDay } from '@/app/ui/useCurrentDay';
import { nowIn } from '@/core/clock';

/**
 * The business's day, read anew as soon as the app is in front again. The reload after a wake comes too late for
 * that: it waits for the session's check, which takes seconds without a signal.
 */
export const useToday = (tzid: string): string => useCurrentDay(() => nowIn(tzid).toPlainDate().toString());
