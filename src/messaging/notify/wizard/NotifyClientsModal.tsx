import { NotifyClientsWizard } from './NotifyClientsWizard';

interface Props {
  visible: boolean;
  onClose: () => void;
  /** The day that the caller shows. The wizard lists the same visits with or without it. */
  targetDate?: string;
  targetJobId?: string;
  /** The notice is about visits that were moved. */
  isReschedule?: boolean;
  jobIds?: string[];
  /** Where those stood before, by job id. */
  previousDates?: Record<string, string>;
}

/** Tells clients of their upcoming visits, or of moved ones. */
export const NotifyClientsModal = ({ targetDate: _day, targetJobId, jobIds, ...props }: Props) => (
  <NotifyClientsWizard {...props} jobIds={targetJobId ? [targetJobId] : jobIds} />
);
