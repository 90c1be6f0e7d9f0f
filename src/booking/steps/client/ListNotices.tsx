import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Icon } from '@/app/ui/Icon';
import { LinkButton } from '@/app/ui/LinkButton';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { ClientSource } from './useClientList';

const SOURCE_TEXTS = {
  cache: 'quickAdd.offlineSavedClients',
  offline: 'quickAdd.offline',
  error: 'quickAdd.clientListUnavailable',
} as const;

interface SourceProps {
  source: ClientSource;
  isLoading: boolean;
  onRetry: () => void;
}

/** Says so when the list may not be the business's present one. */
export function SourceNotice({ source, isLoading, onRetry }: SourceProps) {
  const styles = useThemedStyles(makeStyles);
  if (source === 'live') return null;
  const { color } = styles.noticeText;
  return (
    <View style={styles.notice}>
      <Icon name={source === 'error' ? 'alert-circle' : 'cloud-offline-outline'} size={18} color={color} />
      <Text role="alert" style={styles.noticeText}>
        {t(SOURCE_TEXTS[source])}
      </Text>
      {isLoading ? (
        <ActivityIndicator aria-label={t('common.loading')} color={color} />
      ) : (
        <LinkButton label={t('common.retry')} onPress={onRetry} />
      )}
    </View>
  );
}

interface EmptyProps extends Omit<SourceProps, 'onRetry'> {
  hasClients: boolean;
  isSearching: boolean;
  /** Missing where no client can be added. */
  onAdd?: () => void;
}

/** In place of a list without rows: why there are none. */
export function NoRows({ source, isLoading, hasClients, isSearching, onAdd }: EmptyProps) {
  const styles = useThemedStyles(makeStyles);
  if (isLoading && !hasClients) {
    return (
      <View style={styles.empty}>
        <ActivityIndicator size="large" color={styles.hint.color} />
        <Text style={styles.hint}>{t('quickAdd.loadingClients')}</Text>
      </View>
    );
  }
  if (!hasClients && (source === 'offline' || source === 'error')) {
    return (
      <View style={styles.empty}>
        <Text style={styles.title}>
          {t(source === 'error' ? 'quickAdd.couldntLoadClients' : 'quickAdd.clientListUnavailableOffline')}
        </Text>
        {source === 'offline' ? <Text style={styles.hint}>{t('quickAdd.cacheClientsHint')}</Text> : null}
      </View>
    );
  }
  return (
    <View style={styles.empty}>
      <Text style={styles.title}>{t(isSearching ? 'quickAdd.noMatches' : 'quickAdd.noClients')}</Text>
      {onAdd && !isSearching ? <Button label={t('quickAdd.addFirstClient')} onPress={onAdd} /> : null}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    notice: {
      minHeight: 48,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      paddingHorizontal: Spacing.md,
      backgroundColor: colors.warningBg,
    },
    noticeText: { flex: 1, ...boldText(14), color: colors.warningText },
    empty: { flex: 1, alignItems: 'center', gap: Spacing.md, padding: Spacing.xl, overflow: 'hidden' },
    title: { ...boldText(18), textAlign: 'center', color: colors.textPrimary },
    hint: { fontSize: 15, lineHeight: 21, textAlign: 'center', color: colors.textSecondary },
  });
