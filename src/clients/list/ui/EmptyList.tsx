/*
 * Chooses what stands in place of the rows when the client list has none. The parent decides the
 * reason and passes it as `kind`; this component turns it into a loading sign, a failure with a
 * retry, an invitation to add clients, or a single line of text. The kinds with a layout of their
 * own return early, and the rest go through a table of texts.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { EmptyState } from '@/app/ui/EmptyState';
import { Icon } from '@/app/ui/Icon';
import { LinkButton } from '@/app/ui/LinkButton';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { boldText, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { t, type TextKey } from '@/i18n/messages';
import type { EmptyKind } from '../emptyStates';

/**
 * `Partial`, because some kinds are handled before the lookup. The compiler therefore doesn't
 * complain about a new kind without a text, which would show nothing.
 */
const TEXT_KEYS: Partial<Record<EmptyKind, TextKey>> = {
  noMatch: 'clients.noMatch',
  owing: 'phase5.noOwing',
  autopay: 'phase5.noAutopay',
  noEmail: 'phase5.noMissingEmail',
  archived: 'phase5.noArchived',
};

interface Props {
  kind: EmptyKind;
  /** What couldn't be read. Shown if `kind` is "unknown". */
  failure?: TextKey;
  /**
   * Offered to each text from the table as the parameter `query`.
   */
  query: string;
  /**
   * False hides both buttons, for adding and for importing, but leaves the texts.
   */
  canAdd: boolean;
  onAdd: () => void;
  onImport: () => void;
  onRetry: () => void;
}

export function EmptyList({ kind, failure, query, canAdd, onAdd, onImport, onRetry }: Props) {
  const { textMuted } = useTheme();
  const styles = useThemedStyles(makeStyles);
  if (kind === 'loading') return <Loading />;
  if (kind === 'offline') {
    return (
      <LoadFailed
        title={t('clients.offlineEmptyTitle')}
        message={t('clients.offlineEmptyBody')}
        onRetry={onRetry}
      />
    );
  }
  // Without a `failure` there is nothing to name, so the place stays blank.
  if (kind === 'unknown') return failure ? <LoadFailed message={t(failure)} onRetry={onRetry} /> : null;
  if (kind === 'all') {
    return (
      <View style={styles.notice}>
        <Icon name="people-outline" size={56} color={textMuted} />
        <Text role="heading" style={styles.title}>
          {t('clients.emptyTitle')}
        </Text>
        <Text style={styles.body}>{t('clients.emptySub')}</Text>
        {canAdd ? <Button label={t('clients.emptyCta')} onPress={onAdd} style={styles.button} /> : null}
        {canAdd ? <LinkButton label={t('clients.emptyImport')} onPress={onImport} /> : null}
      </View>
    );
  }
  // By now the kinds with their own layout have returned. "owing", for example, finds
  // 'phase5.noOwing', and a kind without an entry renders null.
  const key = TEXT_KEYS[kind];
  return key ? (
    // At the top, where the keyboard doesn't cover it.
    <View>
      <EmptyState text={t(key, { query })} />
    </View>
  ) : null;
}

/**
 * `notice` centres its content in the height left over, which works only if the container around
 * it grows too.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    notice: {
      flexGrow: 1,
      alignItems: 'center',
      justifyContent: 'center',
      gap: Spacing.sm,
      padding: Spacing.lg,
    },
    title: { ...boldText(22), textAlign: 'center', color: colors.textPrimary },
    body: { fontSize: 16, lineHeight: 22, textAlign: 'center', color: colors.textSecondary },
    button: { minWidth: 200, marginTop: Spacing.md },
  });
