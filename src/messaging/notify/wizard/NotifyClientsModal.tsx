import { EmptyState } from '@/app/ui/EmptyState';
import { Sheet } from '@/app/ui/Sheet';
import { t } from '@/i18n/messages';

interface Props {
  visible: boolean;
  onClose: () => void;
  targetDate?: string;
  targetJobId?: string;
  /** The notice is about visits that were moved. */
  isReschedule?: boolean;
  jobIds?: string[];
  /** Where those stood before, by job id. */
  previousDates?: Record<string, string>;
}

/** Clients aren't told of their visits from here yet. */
export const NotifyClientsModal = ({ visible, onClose }: Props) => (
  <Sheet visible={visible} title={t('notify.title')} closeButton onClose={onClose}>
    <EmptyState text={t('notify.notAvailable')} />
  </Sheet>
);
