import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { ModalHeader } from '@/app/ui/ModalHeader';
import { useTheme } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { ModalLayer } from '@/platform/layers';
import type { EditedJob } from './edit';
import { FullForm } from './ui/FullForm';
import { ServiceView } from './ui/ServiceView';
import { useJobEditor } from './useJobEditor';

interface Props {
  visible: boolean;
  /** One record for as long as the editor is open: with another the user's changes are gone. */
  job: EditedJob | null;
  onClose: () => void;
  /** The job has changed, or is gone. */
  onUpdate: () => void;
  /** Leads to the choice of another day. */
  onReschedule?: () => void;
  /** Shows a day's run. */
  onNavigateToDate?: (date: string) => void;
}

/** One visit, to be changed or deleted, over the whole screen. */
export function EditJobModal({ visible, job, ...props }: Props) {
  const { onClose } = props;
  useLanguage();
  const { bgCard } = useTheme();
  const [opening, setOpening] = useState({ visible: false, job, count: 0 });
  // On its way out the sheet still shows its job.
  if (opening.visible !== visible || (visible && opening.job !== job)) {
    setOpening(visible ? { visible, job, count: opening.count + 1 } : { ...opening, visible });
  }
  return (
    <ModalLayer
      visible={visible}
      animationType="slide"
      aria-label={t('jobCard.editJobHeader')}
      onRequestClose={onClose}
    >
      <View style={[styles.screen, { backgroundColor: bgCard }]}>
        <ModalHeader title={t('jobCard.editJobHeader')} backLabel={t('common.cancel')} onBack={onClose} />
        {opening.job ? <Editor key={opening.count} {...props} job={opening.job} /> : null}
      </View>
    </ModalLayer>
  );
}

function Editor(props: Omit<Props, 'visible'> & { job: EditedJob }) {
  const editor = useJobEditor(props);
  const [isWhole, setWhole] = useState(false);
  return isWhole || !editor.isBusinessSide || editor.isPricingLocked ? (
    <FullForm editor={editor} {...props} />
  ) : (
    <ServiceView editor={editor} onShowAll={() => setWhole(true)} />
  );
}

const styles = StyleSheet.create({ screen: { flex: 1 } });
