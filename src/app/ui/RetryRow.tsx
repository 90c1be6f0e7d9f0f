import { Pressable, type StyleProp, StyleSheet, Text, type ViewStyle } from 'react-native';
import { Icon } from './Icon';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from './theme';
import { t } from '@/i18n/messages';

interface Props {
  message: string;
  /** Names what a tap does. Empty if the message says it. */
  action?: string;
  /** Leave it out while a retry isn't possible. */
  onRetry?: () => void;
  /** Layout only, such as a margin. */
  style?: StyleProp<ViewStyle>;
}

/** Says what could not be loaded; a tap tries again. */
export function RetryRow({ message, action = t('common.retry'), onRetry, style }: Props) {
  const styles = useThemedStyles(makeStyles);
  return (
    <Pressable
      role="button"
      disabled={!onRetry}
      onPress={onRetry}
      style={({ pressed }) => [styles.row, pressed && styles.pressed, style]}
    >
      <Icon name="refresh" size={18} color={styles.text.color} />
      <Text style={styles.text}>
        {message} <Text style={styles.retry}>{action}</Text>
      </Text>
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {
      minHeight: 48,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 10,
      paddingHorizontal: 14,
      paddingVertical: Spacing.xs,
      borderRadius: Radius.md,
      backgroundColor: colors.warningBg,
    },
    pressed: { opacity: 0.5 },
    text: { flex: 1, fontSize: 14, lineHeight: 19, color: colors.warningText },
    retry: { fontWeight: '700', textDecorationLine: 'underline' },
  });
