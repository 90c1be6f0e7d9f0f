import { NotifyClientsModal } from '@/messaging/notify/wizard/NotifyClientsModal';
import type { HomeModals } from '../homeModals';

/** Tells clients of their upcoming visits, or of those that were just moved. */
export const NotifySheet = ({
  modals: { notifyVisible, movedVisits, notifyDate, closeNotify },
}: {
  modals: HomeModals;
}) => (
  <NotifyClientsModal
    visible={notifyVisible}
    targetDate={notifyDate}
    isReschedule={!!movedVisits}
    jobIds={movedVisits?.map(({ id }) => id)}
    previousDates={
      movedVisits && Object.fromEntries(movedVisits.map(({ id, previousDate }) => [id, previousDate]))
    }
    onClose={closeNotify}
  />
);
