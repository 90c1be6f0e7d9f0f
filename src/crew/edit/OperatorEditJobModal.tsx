import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { ModalHeader } from '@/app/ui/ModalHeader';
import { useTheme } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import type { JobRow } from '@/jobs/job';
import { ModalLayer } from '@/platform/layers';
import { CrewEditForm } from './CrewEditForm';

interface Props {
  visible: boolean;
  /** With its client. */
  job: JobRow | null;
  onClose: () => void;
  /** The job has changed. */
  onUpdate: () => void;
}

/** What a crew member may change of one job: its service, its length and the note for this visit. */
export function OperatorEditJobModal({ visible, job, onClose, onUpdate }: Props) {
  useLanguage();
  const { bgCard } = useTheme();
  // Each opening begins with the job as it is then.
  const [opening, setOpening] = useState({ visible, count: 0 });
  if (opening.visible !== visible) setOpening({ visible, count: opening.count + Number(visible) });
  return (
    <ModalLayer
      allowSwipeDismissal
      visible={visible}
      animationType="slide"
      presentationStyle="pageSheet"
      aria-label={t('crew.editJobTitle')}
      onRequestClose={() => onClose()}
    >
      <View style={[styles.page, { backgroundColor: bgCard }]}>
        <ModalHeader
          isPageSheet
          title={t('crew.editJobTitle')}
          backLabel={t('common.cancel')}
          onBack={onClose}
        />
        {job ? <CrewEditForm key={opening.count} job={job} onClose={onClose} onUpdate={onUpdate} /> : null}
      </View>
    </ModalLayer>
  );
}

const styles = StyleSheet.create({ page: { flex: 1 } });
