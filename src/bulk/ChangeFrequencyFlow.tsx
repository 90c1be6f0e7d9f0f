import { EmptyState } from '@/app/ui/EmptyState';
import { Sheet } from '@/app/ui/Sheet';
import { t } from '@/i18n/messages';

interface Props {
  visible: boolean;
  onClose: () => void;
  /** Before `onClose`, when a frequency was changed. */
  onSuccess: () => void;
}

/** The frequency of many series isn't changed from here yet. */
export const ChangeFrequencyFlow = ({ visible, onClose }: Props) => (
  <Sheet visible={visible} title={t('changeFrequency.menuItem')} closeButton onClose={onClose}>
    <EmptyState text={t('changeFrequency.notAvailable')} />
  </Sheet>
);
