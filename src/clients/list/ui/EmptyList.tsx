import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { EmptyState } from '@/app/ui/EmptyState';
import { Icon, type IconName } from '@/app/ui/Icon';
import { LinkButton } from '@/app/ui/LinkButton';
import { Loading } from '@/app/ui/Loading';
import { boldText, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { t, type TextKey } from '@/i18n/messages';
import type { EmptyKind } from '../emptyStates';

const TEXT_KEYS: Partial<Record<EmptyKind, TextKey>> = {
  noMatch: 'clients.noMatch',
  owing: 'phase5.noOwing',
  autopay: 'phase5.noAutopay',
  noEmail: 'phase5.noMissingEmail',
  archived: 'phase5.noArchived',
};

interface Props {
  kind: EmptyKind;
  query: string;
  canAdd: boolean;
  onAdd: () => void;
  onImport: () => void;
  onRetry: () => void;
}

export function EmptyList({ kind, query, canAdd, onAdd, onImport, onRetry }: Props) {
  const styles = useThemedStyles(makeStyles);
  if (kind === 'loading') return <Loading />;
  if (kind === 'offline') {
    return (
      <Notice
        icon="cloud-offline-outline"
        title={t('clients.offlineEmptyTitle')}
        body={t('clients.offlineEmptyBody')}
      >
        <Button label={t('common.retry')} onPress={onRetry} style={styles.button} />
      </Notice>
    );
  }
  if (kind === 'all') {
    return (
      <Notice icon="people-outline" title={t('clients.emptyTitle')} body={t('clients.emptySub')}>
        {canAdd ? <Button label={t('clients.emptyCta')} onPress={onAdd} style={styles.button} /> : null}
        {canAdd ? <LinkButton label={t('clients.emptyImport')} onPress={onImport} /> : null}
      </Notice>
    );
  }
  const key = TEXT_KEYS[kind];
  return key ? (
    // At the top, where the keyboard doesn't cover it.
    <View>
      <EmptyState text={t(key, { query })} />
    </View>
  ) : null;
}

interface NoticeProps {
  icon: IconName;
  title: string;
  body: string;
  children: ReactNode;
}

function Notice({ icon, title, body, children }: NoticeProps) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.notice}>
      <Icon name={icon} size={56} color={useTheme().textMuted} />
      <Text role="heading" style={styles.title}>
        {title}
      </Text>
      <Text style={styles.body}>{body}</Text>
      {children}
    </View>
  );
}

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
