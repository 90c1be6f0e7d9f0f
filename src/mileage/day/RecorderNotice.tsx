import { Button } from '@/app/ui/Button';
import { t, type TextKey } from '@/i18n/messages';
import { links } from '@/platform/links';
import type { MileageStatus } from '@/utils/mileage/status';
import type { useRecorderStatus } from '../useRecorderStatus';
import { NoticeCard } from './NoticeCard';

/** Tells the owner why drives aren't recorded, or not all of them. */
export function RecorderNotice({ status, isTurningOn, turnOn }: ReturnType<typeof useRecorderStatus>) {
  if (status?.kind !== 'attention') return null;
  return (
    <NoticeCard title={t('mileage.recorderToggle')} text={t(reasonOf(status))}>
      {status.cause === 'auto_timer_off' ? (
        <Button label={t('mileage.turnOnJobTimers')} disabled={isTurningOn} onPress={turnOn} />
      ) : (
        <Button label={t('mileage.openSettings')} onPress={() => void links.openSettings().catch(() => {})} />
      )}
    </NoticeCard>
  );
}

function reasonOf({ cause, autoTimerWasOnByMileage }: MileageStatus): TextKey {
  if (cause === 'permission') return 'mileage.statusNeedsAlways';
  if (cause === 'location_off') return 'mileage.statusLocationOff';
  return autoTimerWasOnByMileage ? 'mileage.statusAutoTimerSwitchedOff' : 'mileage.statusAutoTimerOff';
}
