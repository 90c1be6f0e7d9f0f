import { Temporal } from 'temporal-polyfill';
import { isIsoDay } from '@/core/businessDay';
import { t, type TextKey } from '@/i18n/messages';
import { minutesToTimeStr, parseFixedTime } from '@/core/clock';

// Reads typed clock times, and writes them as "07:30".

type ManualTimeError = 'invalid' | 'date' | 'zone' | 'gap' | 'ambiguous';

/** Exactly one of the two is set. */
export interface ManualTimeCheck {
  time: string | null;
  error: ManualTimeError | null;
}

const TYPED = /^(\d{1,2})(?::([0-5]\d))?\s*(am|pm)?$/i;

export function normalizeManualJobTime(text: string): string | null {
  const [, typedHour, minutes = '00', half] = TYPED.exec(text.trim()) ?? [];
  if (!typedHour) return null;
  const hour = Number(typedHour);
  if (half ? hour < 1 || hour > 12 : hour > 23) return null;
  const hours = half ? (hour % 12) + (half.toLowerCase() === 'pm' ? 12 : 0) : hour;
  return `${String(hours).padStart(2, '0')}:${minutes}`;
}

/** Leaves out a stored time's seconds. */
export function storedManualJobTime(value: unknown): string | null {
  const minutes = parseFixedTime(value);
  return minutes === null ? null : minutesToTimeStr(minutes);
}

/** On the days when the clocks change, a time of day can be missing or come twice: both are refused. */
export function validateManualJobTime(text: string, date: string, zone: string): ManualTimeCheck {
  const refuse = (error: ManualTimeError): ManualTimeCheck => ({ time: null, error });
  const time = normalizeManualJobTime(text);
  if (!time) return refuse('invalid');
  if (!isIsoDay(date)) return refuse('date');
  const asked = Temporal.PlainDateTime.from(`${date}T${time}`);
  let earlier;
  let later;
  try {
    earlier = asked.toZonedDateTime(zone, { disambiguation: 'earlier' });
    later = asked.toZonedDateTime(zone, { disambiguation: 'later' });
  } catch {
    return refuse('zone');
  }
  if (!later.toPlainDateTime().equals(asked)) return refuse('gap');
  return earlier.equals(later) ? { time, error: null } : refuse('ambiguous');
}

const ERROR_KEYS: Record<ManualTimeError, TextKey> = {
  invalid: 'quickAdd.manualTimeInvalid',
  date: 'quickAdd.manualTimeMissingDate',
  zone: 'quickAdd.manualTimeUnknownZone',
  gap: 'quickAdd.manualTimeDstGap',
  ambiguous: 'quickAdd.manualTimeDstAmbiguous',
};

/** As `validateManualJobTime`, with the error in words. */
export function checkLockTime(
  text: string,
  date: string,
  zone: string,
): { time: string | null; error: string | null } {
  const { time, error } = validateManualJobTime(text, date, zone);
  return { time, error: error && t(ERROR_KEYS[error]) };
}
