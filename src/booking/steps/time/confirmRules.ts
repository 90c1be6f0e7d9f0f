import { t } from '@/i18n/messages';
import { hasScheduleConflict } from '@/run/cards/cardStatus';
import type { SeriesGuard, StepTimeProps } from './types';

export function confirmLabelOf(props: StepTimeProps): string {
  const { recoveringSavedBooking, seriesGuard, confirmLabel, selectedSlot } = props;
  if (recoveringSavedBooking) return t('quickAdd.retrySavedBooking');
  if (seriesGuard?.notice && seriesGuard.choice === 'move') return t('quickAdd.moveThatSeries');
  if (confirmLabel) return confirmLabel;
  return t(
    hasScheduleConflict(selectedSlot?.diagnostics) ? 'manualTime.bookAnyway' : 'quickAdd.confirmBooking',
  );
}

export function canConfirm(props: StepTimeProps): boolean {
  const { recoveringSavedBooking, scheduleLoading, selectedSlot, manualTime, seriesGuard, agreedTime } =
    props;
  if (recoveringSavedBooking) return true;
  if (scheduleLoading || !selectedSlot) return false;
  if (manualTime?.enabled && manualTime.error) return false;
  if (agreedTime && !agreedTime.acknowledged) return false;
  return !seriesGuard || isSettled(seriesGuard);
}

function isSettled({ state, notice, choice }: SeriesGuard): boolean {
  if (state === 'loading') return false;
  if (state === 'unknown') return choice === 'add';
  return !notice || !!choice;
}
