import { useSyncExternalStore } from 'react';
import { ActionSheet, type ActionSheetItem } from '@/app/ui/ActionSheet';
import { type MapChoice, openChosenMap } from '@/app/ui/mapLauncher';
import { t } from '@/i18n/messages';
import { realAddress } from '@/core/placeholders';
import { SKIP_REASONS } from '@/run/cards/cardStatus';
import { toastFailure } from '@/run/home/cards/toastFailure';
import { NavigateSheet } from '@/run/home/order/NavigateSheet';
import { ReorderSlotsModal } from '@/run/home/order/ReorderSlotsModal';
import { TimeOverrideModal } from '@/timer/editor/TimeOverrideModal';
import { OperatorEditJobModal } from '../edit/OperatorEditJobModal';
import { ownPending } from '../run/crewJob';
import type { CrewActions } from './useCrewActions';

export function CrewActionSheets({ actions }: { actions: CrewActions }) {
  const { day, sheet, isSheetOpen, closeSheet } = actions;
  const { jobs, isOffline } = useSyncExternalStore(day.store.subscribe, day.store.get);
  const isOpen = (name: NonNullable<typeof sheet>['name']) => isSheetOpen && sheet?.name === name;

  const item = (label: string, onChosen: () => void): ActionSheetItem => ({
    label,
    onPress() {
      closeSheet();
      onChosen();
    },
  });
  function drive(type: MapChoice): void {
    closeSheet();
    const address = sheet?.name === 'map' && realAddress(sheet.job.address);
    if (address) openChosenMap({ address, type, onCopy() {} }).catch(toastFailure);
  }

  return (
    <>
      <ReorderSlotsModal
        visible={isOpen('reorder')}
        jobs={ownPending(jobs)}
        isOffline={isOffline}
        onClose={closeSheet}
        onConfirm={(ordered) => {
          closeSheet();
          actions.saveRunOrder(ordered);
        }}
      />
      <ActionSheet
        visible={isOpen('reason')}
        title={t('crew.skipAllReasonTitle')}
        items={[
          // These buttons aren't translated: they show the reasons as they are stored, in English.
          ...SKIP_REASONS.map((reason) => item(reason, () => actions.skipRemaining(reason))),
          item(t('crew.otherReason'), () => actions.setIsTypingReason(true)),
        ]}
        onClose={closeSheet}
      />
      <NavigateSheet visible={isOpen('map')} onChoose={drive} onClose={closeSheet} />
      {sheet?.name === 'times' ? (
        <TimeOverrideModal
          visible={isSheetOpen}
          jobId={sheet.job.id}
          jobLabel={`${sheet.job.clientName} — ${sheet.job.service_type}`}
          scheduledDate={sheet.job.scheduled_date}
          jobDone={sheet.job.status === 'completed'}
          initialStartedAt={sheet.job.started_at}
          initialCompletedAt={sheet.job.completed_at}
          onClose={closeSheet}
          onSave={(start, end) => actions.saveTimes(sheet.job.id, start, end)}
        />
      ) : null}
      <OperatorEditJobModal
        visible={isOpen('edit')}
        job={sheet?.name === 'edit' ? sheet.row : null}
        onClose={closeSheet}
        onUpdate={() => void day.reload()}
      />
    </>
  );
}
