import { longToast } from '@/core/dialogs';
import { localizedDay } from '@/i18n/dates';
import { t } from '@/i18n/messages';
import { isSameColumnValue } from './compare';

const TERMS = ['scheduled_date', 'price', 'duration_minutes', 'property_id'] as const;
/** A booking may leave these out when they are empty. */
const OPTIONAL_TERMS = ['notes', 'frequency', 'fixed_start_time', 'assigned_to'] as const;

type Terms = Partial<Record<(typeof TERMS | typeof OPTIONAL_TERMS)[number], unknown>>;

/** Tells the member if the backend has saved their booking without their last changes to it. */
export function tellIfSavedDifferently(
  landed: Terms & { scheduled_date: string | null },
  wanted: Terms,
): void {
  const differs = [...TERMS.filter((column) => column in wanted), ...OPTIONAL_TERMS].some(
    (column) => !isSameColumnValue(column, landed[column], wanted[column]),
  );
  if (!differs || !landed.scheduled_date) return;
  longToast(t('quickAdd.jobSavedEarlier', { date: localizedDay(landed.scheduled_date) }));
}
