import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { LinkButton } from '@/app/ui/LinkButton';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useBusy } from '@/app/ui/useOneAtATime';
import { t } from '@/i18n/messages';
import { useSettingsStore } from './useSettingsStore';

/** Shown while the settings could not be loaded for want of a network. */
export function OfflineHint() {
  const { store, settings } = useSettingsStore();
  const [isLoading, whileLoading] = useBusy();
  const styles = useThemedStyles(makeStyles);
  if (!settings.isOffline) return null;
  return (
    <View style={styles.hint}>
      <Icon name="cloud-offline-outline" size={20} color={styles.text.color} />
      <Text role="alert" style={styles.text}>
        {t('settings.offlinePaused')}
      </Text>
      {isLoading ? (
        <ActivityIndicator color={styles.text.color} style={styles.busy} />
      ) : (
        <LinkButton label={t('common.retry')} onPress={() => void whileLoading(store.fetchInitialData)} />
      )}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    hint: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      paddingHorizontal: 14,
      paddingVertical: Spacing.sm,
      borderRadius: Radius.md,
      backgroundColor: colors.warningBg,
    },
    text: { flex: 1, fontSize: 14, lineHeight: 19, color: colors.warningText },
    busy: { width: 48, height: 48 },
  });
