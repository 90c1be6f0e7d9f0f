import { NotifyClientsWizard } from './NotifyClientsWizard';

interface Props {
  visible: boolean;
  onClose: () => void;
  /** Not used: whatever the day, the wizard lists the same visits. */
  targetDate?: string;
  targetJobId?: string;
  /** The notice is about visits that were moved. */
  isReschedule?: boolean;
  jobIds?: string[];
  /** By job id, the day from which a visit was moved. */
  previousDates?: Record<string, string>;
}

/** Tells clients of their upcoming visits, or of moved ones. */
export const NotifyClientsModal = ({ targetDate: _day, targetJobId, jobIds, ...props }: Props) => (
  <NotifyClientsWizard {...props} jobIds={targetJobId ? [targetJobId] : jobIds} />
);
