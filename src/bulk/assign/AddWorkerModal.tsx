import { useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { ModalHeader } from '@/app/ui/ModalHeader';
import { PageSheet } from '@/app/ui/PageSheet';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { ConfirmHelper, HelperList } from './ui/helperViews';
import { type AddWorkerOptions, useAddWorker } from './useAddWorker';

type PageProps = AddWorkerOptions & { onClose: () => void };

/** Puts a helper on a member's run of a day, or removes the run's helpers. */
export function AddWorkerModal({ visible, ...props }: PageProps & { visible: boolean }) {
  // Each opening gets a fresh page, also while the last one is still sliding out.
  const [opening, setOpening] = useState({ visible, number: 0 });
  if (visible !== opening.visible) setOpening({ visible, number: opening.number + Number(visible) });
  return (
    <PageSheet ownHeader visible={visible} title={t('runHeader.addWorker')} onClose={props.onClose}>
      <Page key={opening.number} {...props} />
    </PageSheet>
  );
}

function Page({ onClose, ...options }: PageProps) {
  const state = useAddWorker(options);
  const { success, warningText } = useTheme();
  const styles = useThemedStyles(makeStyles);
  const { result, picked } = state;
  return (
    <>
      <ModalHeader
        title={t('runHeader.addWorker')}
        backLabel={result ? t('common.done') : undefined}
        onBack={onClose}
      />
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
    </>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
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
