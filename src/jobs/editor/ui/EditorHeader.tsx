import { useContext } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { LinkButton } from '@/app/ui/LinkButton';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';

export function EditorHeader({ onCancel }: { onCancel: () => void }) {
  const styles = useThemedStyles(makeStyles);
  const topInset = useContext(SafeAreaInsetsContext)?.top ?? 0;
  return (
    <View style={[styles.header, { paddingTop: topInset }]}>
      <LinkButton label={t('common.cancel')} onPress={onCancel} style={styles.side} />
      <Text role="heading" style={styles.title}>
        {t('jobCard.editJobHeader')}
      </Text>
      <View style={styles.side} />
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    header: {
      flexDirection: 'row',
      alignItems: 'center',
      paddingHorizontal: Spacing.md,
      borderBottomWidth: 1,
      borderBottomColor: colors.border,
    },
    side: { flex: 1 },
    title: { ...boldText(18), color: colors.textPrimary },
  });
