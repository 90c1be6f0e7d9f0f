/*
 * Turns the recorder's status into a notice with one button that leads to the remedy. When job
 * timers are the cause, the button switches them on here; for other causes it opens the system
 * settings.
 */
import { Button } from '@/app/ui/Button';
import { t } from '@/i18n/messages';
import { links } from '@/platform/links';
import { recorderProblemKey } from '../recorderProblemKey';
import type { useRecorderStatus } from '../useRecorderStatus';
import { NoticeCard } from './NoticeCard';

/** Tells the owner why drives aren't recorded, or not all of them. */
export function RecorderNotice({ status, isBusy, turnOn }: ReturnType<typeof useRecorderStatus>) {
  // A status that is still missing shows nothing, just like one that needs no attention.
  if (status?.kind !== 'attention') return null;
  return (
    <NoticeCard title={t('mileage.recorderToggle')} text={t(recorderProblemKey(status))}>
      {status.cause === 'auto_timer_off' ? (
        <Button label={t('mileage.turnOnJobTimers')} disabled={isBusy} onPress={turnOn} />
      ) : (
        <Button label={t('mileage.openSettings')} onPress={() => void links.openSettings().catch(() => {})} />
      )}
    </NoticeCard>
  );
}
