import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { boldText, Spacing, useThemedStyles, type ThemePalette } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { SearchFailure } from '../placesData';

const STATES = {
  missing_key: { title: 'addressSearch.unavailable', body: 'addressSearch.missingKey', canRetry: false },
  limit: { title: 'addressSearch.limit', body: 'addressSearch.limitBody', canRetry: false },
  network: { title: 'addressSearch.googleUnavailable', body: 'common.connectionRetry', canRetry: true },
  api: { title: 'addressSearch.rejected', body: 'addressSearch.rejectedBody', canRetry: true },
  none: { title: 'addressSearch.noMatches', body: 'addressSearch.noMatchesBody', canRetry: false },
  // Where the typed text can't be kept
  noneAtAll: { title: 'addressSearch.noMatches', body: 'addressSearch.noMatchesShorter', canRetry: false },
} as const;

interface Props {
  failure: SearchFailure | null;
  onRetry: () => void;
  onUseTyped?: () => void;
}

/** Says why the list is empty, and what to do. Stands at the top, where the keyboard doesn't cover it. */
export function NoPlaces({ failure, onRetry, onUseTyped }: Props) {
  const styles = useThemedStyles(makeStyles);
  const { title, body, canRetry } = STATES[failure ?? (onUseTyped ? 'none' : 'noneAtAll')];
  return (
    <View style={styles.place}>
      <View role="status" style={styles.texts}>
        <Text style={styles.title}>{t(title)}</Text>
        <Text style={styles.body}>{t(body)}</Text>
      </View>
      {onUseTyped ? <Button label={t('addressSearch.useTyped')} onPress={onUseTyped} /> : null}
      {canRetry ? <Button variant="quiet" label={t('common.retry')} onPress={onRetry} /> : null}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    place: { gap: Spacing.sm, paddingHorizontal: Spacing.md, paddingVertical: Spacing.lg },
    texts: { gap: Spacing.xs, paddingHorizontal: Spacing.md, paddingBottom: Spacing.md },
    title: { ...boldText(18), textAlign: 'center', color: colors.textPrimary },
    body: { fontSize: 16, lineHeight: 22, textAlign: 'center', color: colors.textSecondary },
  });
