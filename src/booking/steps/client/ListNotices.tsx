import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { RetryRow } from '@/app/ui/RetryRow';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { ClientSource } from './useClientList';

interface SourceProps {
  source: ClientSource;
  isLoading: boolean;
  onRetry: () => void;
}

/** Says that the list is the phone's copy, or couldn't be loaded. */
export function SourceNotice({ source, isLoading, onRetry }: SourceProps) {
  const styles = useThemedStyles(makeStyles);
  if (source === 'live') return null;
  return (
    <RetryRow
      message={t(source === 'error' ? 'quickAdd.clientListUnavailable' : 'quickAdd.offlineSavedClients')}
      onRetry={isLoading ? undefined : onRetry}
      style={styles.notice}
    />
  );
}

interface EmptyProps extends SourceProps {
  hasClients: boolean;
  isSearching: boolean;
  /** Missing where no client can be added. */
  onAdd?: () => void;
}

/** Shown instead of an empty list: why it has no rows. */
export function NoRows({ source, isLoading, onRetry, hasClients, isSearching, onAdd }: EmptyProps) {
  const styles = useThemedStyles(makeStyles);
  if (isLoading && !hasClients) {
    return (
      <View style={styles.empty}>
        <ActivityIndicator size="large" color={styles.hint.color} />
        <Text style={styles.hint}>{t('quickAdd.loadingClients')}</Text>
      </View>
    );
  }
  if (!hasClients && source === 'error') {
    return <LoadFailed message={t('quickAdd.couldntLoadClients')} onRetry={onRetry} />;
  }
  if (!hasClients && source === 'offline') {
    return (
      <LoadFailed
        title={t('quickAdd.clientListUnavailableOffline')}
        message={t('quickAdd.cacheClientsHint')}
        onRetry={onRetry}
      />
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
    notice: { marginHorizontal: Spacing.md, marginBottom: Spacing.sm },
    empty: { flex: 1, alignItems: 'center', gap: Spacing.md, padding: Spacing.md, overflow: 'hidden' },
    title: { ...boldText(18), textAlign: 'center', color: colors.textPrimary },
    hint: { fontSize: 15, lineHeight: 21, textAlign: 'center', color: colors.textSecondary },
  });
