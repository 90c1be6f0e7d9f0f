import { resolveBusinessTz } from '@/core/businessDay';
import { timeOfDay } from '@/i18n/dates';
import { t } from '@/i18n/messages';
import { hoursAndMinutes } from '@/jobs/job';
import type { DayClosureShiftRow } from '../day/shiftRows';

const SHORT_SHIFT = 3 * 60;
const LONG_SHIFT = 10 * 60;

/** Whether a shift is so short or long that its times may be wrong. */
export const isOddShift = ({ durationMin }: Pick<DayClosureShiftRow, 'durationMin'>): boolean =>
  durationMin !== null && (durationMin < SHORT_SHIFT || durationMin > LONG_SHIFT);

/** "Rob: 7h 5m (7:00 am – 2:05 pm · from job times)" */
export function shiftText(shift: DayClosureShiftRow): string {
  const { displayName, clockIn, clockOut, durationMin, derived, provisional } = shift;
  const duration = durationMin === null ? t('dayClosure.inProgress') : hoursAndMinutes(durationMin);
  const times = [clockIn, clockOut]
    .filter((moment) => moment !== null)
    .map((moment) => timeOfDay(moment, resolveBusinessTz()));
  const origin = derived ? t('dayClosure.fromJobTimes') : provisional ? t('dayClosure.autoMayExtend') : '';
  return `${displayName}: ${duration} (${times.join(' – ')}${origin})`;
}
