import { shortDayOnPhone, timeOfDay } from '@/i18n/dates';
import { t } from '@/i18n/messages';
import { recorderProblemKey } from '@/mileage/recorderProblemKey';
import type { MileageStatus } from '@/utils/mileage/status';

/** The recorder's state, in one line. `lastDrive`: when the last drive ended; empty without one. */
export function recorderLine(status: MileageStatus, lastDrive: string): string {
  if (status.kind === 'attention') return t(recorderProblemKey(status));
  if (status.kind !== 'on') return t('mileage.statusOffLine');
  if (!lastDrive) return t('mileage.statusRecordingNoDrive');
  const day = shortDayOnPhone(lastDrive);
  return t('mileage.statusRecording', {
    day: day === shortDayOnPhone(new Date().toISOString()) ? t('mileage.today') : day,
    time: timeOfDay(lastDrive).toLowerCase(),
  });
}
