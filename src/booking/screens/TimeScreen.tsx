import { t } from '@/i18n/messages';
import { slotStartTime } from '@/seasonal/agreedTime';
import { clientFirstName } from '@/jobs/series/billingSeason';
import { handleConfirm } from '../confirm/handleConfirm';
import { fetchDayContext } from '../day/dayContext';
import { seriesGuardOf } from '../day/seriesGuard';
import { hasCrew, manualTimeError, slotAddresses } from '../derived';
import { editUnlessLocked, goBack, goToSeasonFinish, toggleManualTime } from '../moves';
import { requiredJobLength } from '@/jobs/fields/lengths';
import { agreedStartMinutes, agreedTimeClashes } from '../season';
import { StepTime } from '../steps/time/StepTime';
import type { AgreedTimeClash, ManualTime, StepTimeProps } from '../steps/time/types';
import { dayLoadOf } from '../steps/workload/dayLoad';
import { useWizardState } from '../store';
import type { Wizard } from '../types';

export function TimeScreen({ w }: { w: Wizard }) {
  const state = useWizardState(w);
  const { existingJobs: jobs, orderReceipt } = state;
  const load = dayLoadOf(jobs);
  const leadsOn = w.props.seasonalMode && !orderReceipt;
  return (
    <StepTime
      date={state.date}
      existingJobCount={load.count}
      existingJobRevenue={load.revenue}
      existingJobMinutes={load.minutes}
      scheduleLoading={!state.dayReady}
      scheduleError={state.scheduleUnavailable}
      onRetrySchedule={() => fetchDayContext(w)}
      slotOptions={state.slotOptions}
      slotAddresses={slotAddresses(jobs)}
      selectedSlot={state.selectedSlot}
      suggestedSlotKey={state.suggestedSlotKey}
      setSelectedSlot={(selectedSlot) => editUnlessLocked(w, { selectedSlot })}
      operators={state.operators}
      assignedTo={state.assignedTo}
      setAssignedTo={hasCrew(w) ? undefined : (assignedTo) => editUnlessLocked(w, { assignedTo })}
      manualTime={manualTimeOf(w)}
      agreedTime={agreedTimeOf(w)}
      seriesGuard={seriesGuardOf(w)}
      missingRescheduleLength={missingLengthOf(w)}
      recoveringSavedBooking={!!orderReceipt}
      confirmLabel={leadsOn ? t('common.next') : undefined}
      onConfirm={() => (leadsOn ? goToSeasonFinish(w) : handleConfirm(w))}
      onBack={() => goBack(w)}
      loading={state.saving}
      error={state.stepMessage}
    />
  );
}

function manualTimeOf(w: Wizard): ManualTime {
  const {
    manualTimeEnabled: enabled,
    manualTimeText: text,
    orderReceipt,
    saving,
    scheduleUnavailable,
  } = w.store.get();
  const unchecked = enabled && scheduleUnavailable ? t('quickAdd.manualTimeOfflineNotice') : null;
  return {
    enabled,
    text,
    onToggle: () => toggleManualTime(w),
    onChange: (manualTimeText) => editUnlessLocked(w, { manualTimeText, stepMessage: null }),
    error: manualTimeError(w),
    // During a save, a receipt is normal. Only one that is left afterwards needs a notice.
    notice: orderReceipt && !saving ? t('quickAdd.jobOrderSavedNeedsRetry') : unchecked,
    ...(w.props.jobToReschedule && { label: t('lockJobs.lockAtTime'), hint: t('lockJobs.sheetHint') }),
  };
}

function agreedTimeOf(w: Wizard): AgreedTimeClash | undefined {
  if (!agreedTimeClashes(w)) return undefined;
  const { client, selectedSlot, acknowledged } = w.store.get();
  const start = slotStartTime(selectedSlot?.start_min);
  return {
    clientName: clientFirstName(client?.name),
    agreedLabel: `~${slotStartTime(agreedStartMinutes(w))}`,
    slotLabel: start && `~${start}`,
    acknowledged,
    onAcknowledge: () => w.store.set({ acknowledged: true, stepMessage: null }),
  };
}

function missingLengthOf(w: Wizard): StepTimeProps['missingRescheduleLength'] {
  const job = w.props.jobToReschedule;
  if (!job || requiredJobLength(String(job.duration_minutes)) !== null) return undefined;
  return {
    value: w.store.get().duration,
    onChange: (duration) => editUnlessLocked(w, { duration, stepMessage: null }),
  };
}
