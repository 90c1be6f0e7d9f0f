import { useContext } from 'react';
import { ActivityIndicator, Platform, StyleSheet, Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { CloseButton } from '@/app/ui/CloseButton';
import { KeyboardSafeView } from '@/app/ui/KeyboardSafeView';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { StepClient } from '@/booking/steps/client/StepClient';
import type { BookingClient } from '@/booking/types';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { ModalLayer } from '@/platform/layers';

interface Props {
  visible: boolean;
  /** The chosen client's visits are being looked up. */
  matching: boolean;
  onClose: () => void;
  onClientChosen: (client: BookingClient) => void;
}

/** Whom a new invoice is for. */
export function NewInvoiceClientPicker({ visible, matching, onClose, onClientChosen }: Props) {
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  const insets = useContext(SafeAreaInsetsContext);
  // A page sheet of iOS begins below the status bar; elsewhere it fills the screen.
  const paddingTop = Platform.OS === 'ios' ? 0 : insets?.top;
  return (
    <ModalLayer
      allowSwipeDismissal
      visible={visible}
      animationType="slide"
      presentationStyle="pageSheet"
      aria-label={t('invoices.newInvoice')}
      onRequestClose={onClose}
    >
      <KeyboardSafeView style={[styles.sheet, { paddingTop }]}>
        <View style={styles.header}>
          <CloseButton label={t('common.close')} onPress={onClose} />
          <View style={styles.titles}>
            <Text role="heading" style={styles.title}>
              {t('invoices.newInvoice')}
            </Text>
            <Text style={styles.hint}>{t('invoiceWizard.chooseClientSubtitle')}</Text>
          </View>
        </View>
        <View style={styles.body}>
          <StepClient onSelect={onClientChosen} />
          {matching ? (
            <View role="status" style={[StyleSheet.absoluteFill, styles.overlay]}>
              <ActivityIndicator aria-hidden size="large" color={styles.hint.color} />
              <Text style={styles.hint}>{t('invoiceWizard.lookingForVisit')}</Text>
            </View>
          ) : null}
        </View>
      </KeyboardSafeView>
    </ModalLayer>
  );
}

const CLOSE_BUTTON_WIDTH = 48;

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    sheet: { backgroundColor: colors.bgCard },
    header: { flexDirection: 'row', alignItems: 'center', paddingHorizontal: Spacing.xs, paddingTop: 12 },
    titles: { flex: 1, marginRight: CLOSE_BUTTON_WIDTH },
    title: { ...textStyles(colors).heading, textAlign: 'center' },
    hint: { ...textStyles(colors).hint, textAlign: 'center' },
    body: { flex: 1 },
    overlay: { justifyContent: 'center', gap: Spacing.md, backgroundColor: 'rgba(255, 255, 255, 0.92)' },
  });
