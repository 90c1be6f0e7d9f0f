import { StyleSheet, Text, View } from 'react-native';
import { t } from '@/i18n/messages';
import { Button } from './Button';
import { Icon } from './Icon';
import { boldText, Spacing, useTheme } from './theme';

interface Props {
  /** Says what failed, if the message doesn't. */
  title?: string;
  message: string;
  onRetry: () => void;
}

export function LoadFailed({ title, message, onRetry }: Props) {
  const colors = useTheme();
  return (
    <View style={styles.place}>
      <Icon name="cloud-offline-outline" size={40} color={colors.textSecondary} />
      {title ? (
        <Text role="heading" style={[styles.title, { color: colors.textPrimary }]}>
          {title}
        </Text>
      ) : null}
      <Text role="alert" style={[styles.message, { color: colors.textPrimary }]}>
        {message}
      </Text>
      <Button label={t('common.retry')} onPress={onRetry} style={styles.button} />
    </View>
  );
}

const styles = StyleSheet.create({
  place: {
    flexGrow: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: Spacing.md,
    padding: Spacing.lg,
  },
  title: { ...boldText(18), textAlign: 'center' },
  message: { fontSize: 16, lineHeight: 22, textAlign: 'center' },
  button: { minWidth: 160 },
});
