import { useContext, useState } from 'react';
import { Platform, ScrollView, StyleSheet, Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { Icon } from '@/app/ui/Icon';
import { LinkButton } from '@/app/ui/LinkButton';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { ModalLayer } from '@/platform/layers';
import { ConfirmHelper, HelperList } from './ui/helperViews';
import { type AddWorkerOptions, useAddWorker } from './useAddWorker';

type PageProps = AddWorkerOptions & { onClose: () => void };

/** Puts one helper on a member's whole run of a day, or takes the helper off. */
export function AddWorkerModal({ visible, ...props }: PageProps & { visible: boolean }) {
  useLanguage();
  // Each opening gets a fresh page, also while the last one is still sliding out.
  const [opening, setOpening] = useState({ visible, number: 0 });
  if (visible !== opening.visible) setOpening({ visible, number: opening.number + Number(visible) });
  return (
    <ModalLayer
      allowSwipeDismissal
      visible={visible}
      animationType="slide"
      presentationStyle="pageSheet"
      aria-label={t('runHeader.addWorker')}
      onRequestClose={() => props.onClose()}
    >
      <Page key={opening.number} {...props} />
    </ModalLayer>
  );
}

function Page({ onClose, ...options }: PageProps) {
  const state = useAddWorker(options);
  const { success, warningText } = useTheme();
  const styles = useThemedStyles(makeStyles);
  const insets = useContext(SafeAreaInsetsContext);
  // A page sheet of iOS begins below the status bar; elsewhere it fills the screen.
  const paddingTop = Platform.OS === 'ios' ? 0 : insets?.top;
  const { result, picked } = state;
  return (
    <View style={[styles.page, { paddingTop, paddingBottom: insets?.bottom }]}>
      <View style={styles.header}>
        <LinkButton label={t(result ? 'common.done' : 'common.close')} onPress={onClose} />
        <Text role="heading" style={styles.title}>
          {t('runHeader.addWorker')}
        </Text>
      </View>
      {options.isOffline && !result ? (
        <View style={styles.banner}>
          <Icon name="cloud-offline-outline" size={18} color={warningText} />
          <Text style={styles.bannerText}>{t('runHeader.awOfflineBanner')}</Text>
        </View>
      ) : null}
      {result ? (
        <View style={styles.result}>
          <Icon name="checkmark-circle" size={56} color={success} />
          <Text role="status" style={styles.resultText}>
            {result}
          </Text>
        </View>
      ) : (
        <ScrollView contentContainerStyle={styles.body}>
          {picked ? <ConfirmHelper state={state} member={picked} /> : <HelperList state={state} />}
        </ScrollView>
      )}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    page: { flex: 1, backgroundColor: colors.bgCard },
    header: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.md,
      paddingHorizontal: Spacing.md,
      paddingVertical: Spacing.xs,
      borderBottomWidth: 1,
      borderBottomColor: colors.border,
    },
    title: { ...textStyles(colors).title, flex: 1 },
    banner: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      paddingHorizontal: Spacing.md,
      paddingVertical: Spacing.sm,
      backgroundColor: colors.warningBg,
    },
    bannerText: { ...textStyles(colors).hint, flex: 1, color: colors.warningText },
    body: { flexGrow: 1, gap: Spacing.sm, padding: Spacing.md },
    result: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: Spacing.md, padding: Spacing.xl },
    resultText: { ...textStyles(colors).body, textAlign: 'center' },
  });
