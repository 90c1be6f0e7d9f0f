import { useContext, useState } from 'react';
import { Platform, StyleSheet, Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { LinkButton } from '@/app/ui/LinkButton';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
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
  const styles = useThemedStyles(makeStyles);
  const insets = useContext(SafeAreaInsetsContext);
  // A page sheet of iOS begins below the status bar; elsewhere it fills the screen.
  const paddingTop = Platform.OS === 'ios' ? 0 : insets?.top;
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
      <View style={[styles.page, { paddingTop }]}>
        <View style={styles.header}>
          <LinkButton label={t('common.cancel')} onPress={onClose} style={styles.side} />
          <Text role="heading" style={styles.title}>
            {t('crew.editJobTitle')}
          </Text>
          <View style={styles.side} />
        </View>
        {job ? <CrewEditForm key={opening.count} job={job} onClose={onClose} onUpdate={onUpdate} /> : null}
      </View>
    </ModalLayer>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    page: { flex: 1, backgroundColor: colors.bgCard },
    header: {
      flexDirection: 'row',
      alignItems: 'center',
      paddingHorizontal: Spacing.md,
      borderBottomWidth: 1,
      borderBottomColor: colors.border,
    },
    side: { flex: 1 },
    title: textStyles(colors).title,
  });
