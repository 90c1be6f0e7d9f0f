import { Pressable, StyleSheet, Text } from 'react-native';
import { boldText, Radius, Spacing, useThemedStyles, type ThemePalette } from './theme';

interface Props {
  label: string;
  /** "quiet" stands beside a button that matters more. */
  variant?: 'main' | 'danger' | 'quiet';
  disabled?: boolean;
  onPress: () => void;
}

export function Button({ label, variant = 'main', disabled, onPress }: Props) {
  const styles = useThemedStyles(makeStyles);
  return (
    <Pressable
      role="button"
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [styles.button, styles[variant], (pressed || disabled) && styles.dimmed]}
    >
      <Text style={[styles.label, variant === 'quiet' && styles.quietLabel]}>{label}</Text>
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    button: {
      flexGrow: 1,
      minHeight: 48,
      alignItems: 'center',
      justifyContent: 'center',
      paddingHorizontal: Spacing.md,
      paddingVertical: Spacing.sm,
      borderRadius: Radius.md,
    },
    main: { backgroundColor: colors.textPrimary },
    danger: { backgroundColor: colors.danger },
    quiet: { backgroundColor: colors.bgSecondary },
    dimmed: { opacity: 0.5 },
    label: { ...boldText(17), textAlign: 'center', color: colors.bgCard },
    quietLabel: { color: colors.textPrimary },
  });
