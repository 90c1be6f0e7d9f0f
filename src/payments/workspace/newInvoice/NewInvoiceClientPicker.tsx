import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { PageSheet } from '@/app/ui/PageSheet';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { StepClient } from '@/booking/steps/client/StepClient';
import type { BookingClient } from '@/booking/types';
import { t } from '@/i18n/messages';

interface Props {
  visible: boolean;
  /** The chosen client's visits are being looked up. */
  matching: boolean;
  onClose: () => void;
  onClientChosen: (client: BookingClient) => void;
}

export function NewInvoiceClientPicker({ visible, matching, onClose, onClientChosen }: Props) {
  const styles = useThemedStyles(makeStyles);
  return (
    <PageSheet
      reachesEdge
      visible={visible}
      title={t('invoices.newInvoice')}
      subtitle={t('invoiceWizard.chooseClientSubtitle')}
      onClose={onClose}
    >
      <View style={styles.body}>
        <StepClient onSelect={onClientChosen} />
        {matching ? (
          <View role="status" style={[StyleSheet.absoluteFill, styles.overlay]}>
            <ActivityIndicator aria-hidden size="large" color={styles.hint.color} />
            <Text style={styles.hint}>{t('invoiceWizard.lookingForVisit')}</Text>
          </View>
        ) : null}
      </View>
    </PageSheet>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    hint: { ...textStyles(colors).hint, textAlign: 'center' },
    body: { flex: 1 },
    overlay: { justifyContent: 'center', gap: Spacing.md, backgroundColor: 'rgba(255, 255, 255, 0.92)' },
  });
