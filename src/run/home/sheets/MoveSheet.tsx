import { MoveJobsFlow } from '@/bulk/move/MoveJobsFlow';
import { getCachedBusinessId } from '@/core/identity';
import { t } from '@/i18n/messages';
import { withWindowsOf } from '@/scheduling/dayRun';
import type { Home } from '../screen/useHome';

export function MoveSheet({ home: { scope, choices, order, counts } }: { home: Home }) {
  const { data, modals } = scope;
  return (
    <MoveJobsFlow
      visible={modals.rainModalVisible}
      entry={modals.moveEntry}
      preselectIds={modals.movePreselectIds}
      date={scope.day}
      jobs={withWindowsOf(order.dayRun, counts.pendingJobs)}
      isReading={data.isReading}
      businessTz={scope.tzid}
      ownerId={getCachedBusinessId()}
      scopeLabel={scope.filter === undefined ? undefined : choices.person.name || t('calendar.scopeThisCrew')}
      crewNames={Object.fromEntries(data.operatorMap)}
      onSuccess={() => void data.fetchRemoteData()}
      onClose={() => modals.setRainModalVisible(false)}
      onNotify={modals.openNotify}
    />
  );
}
