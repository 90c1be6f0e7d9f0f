import { Button } from '@/app/ui/Button';
import { t } from '@/i18n/messages';
import { visitDate } from '@/seasonal/format';
import { recoverSeasonalBooking } from '../confirm/recovery';
import { clearUnreadableRecovery, retryRecoveryLoad } from '../opening/opening';
import type { PendingSeasonalBooking } from '../records/pendingSeasonal';
import { useWizardState } from '../store';
import type { Wizard } from '../types';
import { StepMessage } from '@/app/ui/StepMessage';

/** The phone's records couldn't be read, so it isn't known whether a booking is unfinished. */
export function RecoveryUnavailable({ w }: { w: Wizard }) {
  const { recoveryDismissable } = useWizardState(w);
  return (
    <StepMessage kind="unsure" text={t('quickAdd.jobOrderRecoveryUnavailable')}>
      {recoveryDismissable ? (
        <Button
          variant="warning"
          label={t('quickAdd.recoveryDismiss')}
          onPress={() => clearUnreadableRecovery(w)}
        />
      ) : null}
      <Button label={t('common.retry')} onPress={() => retryRecoveryLoad(w)} />
    </StepMessage>
  );
}

/** The request for a season has no answer yet. */
export function SeasonalRecovery({ w, pending }: { w: Wizard; pending: PendingSeasonalBooking }) {
  const { saving, stepMessage } = useWizardState(w);
  return (
    <StepMessage
      kind="unsure"
      title={t('firstRun.seasonalRecoveryTitle')}
      text={t('firstRun.seasonalRecoveryBody', {
        name: pending.clientName,
        date: visitDate(pending.booking.p_start_date),
      })}
      error={stepMessage}
    >
      <Button label={t('firstRun.seasonalCheck')} busy={saving} onPress={() => recoverSeasonalBooking(w)} />
      <Button variant="quiet" label={t('common.close')} onPress={() => w.props.onClose()} />
    </StepMessage>
  );
}
