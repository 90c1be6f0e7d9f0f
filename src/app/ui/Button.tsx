import { ActivityIndicator, Pressable, StyleSheet, Text, type StyleProp, type ViewStyle } from 'react-native';
import { Icon, type IconName } from './Icon';
import { boldText, Radius, Spacing, useThemedStyles, type ThemePalette } from './theme';

interface Props {
  label: string;
  /** Shown after the label. */
  icon?: IconName;
  /**
   * "quiet" is for the less important of two buttons, "success" for doing what was planned, such as moving jobs,
   * "warning" for undoing or stopping, and "info" for extras.
   */
  variant?: 'main' | 'success' | 'danger' | 'warning' | 'info' | 'quiet';
  /** Dimmed. A press still works, and says what is missing. */
  isIncomplete?: boolean;
  disabled?: boolean;
  /** The action is running: a spinner shows. */
  busy?: boolean;
  onPress: () => void;
  testID?: string;
  style?: StyleProp<ViewStyle>;
}

export function Button({ label, icon, variant = 'main', isIncomplete, disabled, busy, ...props }: Props) {
  const styles = useThemedStyles(makeStyles);
  const { color } = styles[`${variant}Label`];
  const isOff = disabled || busy;
  return (
    <Pressable
      role="button"
      aria-label={label}
      aria-busy={busy}
      disabled={isOff}
      onPress={props.onPress}
      testID={props.testID}
      style={({ pressed }) => [
        styles.button,
        styles[variant],
        isIncomplete && styles.incomplete,
        (pressed || isOff) && styles.dimmed,
        props.style,
      ]}
    >
      {busy ? <ActivityIndicator color={color} /> : <Text style={[styles.label, { color }]}>{label}</Text>}
      {icon && !busy ? <Icon name={icon} size={20} color={color} /> : null}
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    button: {
      minHeight: 48,
      maxWidth: '100%', // or a long label would overflow its row in browsers
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'center',
      gap: Spacing.sm,
      paddingHorizontal: Spacing.md,
      paddingVertical: Spacing.sm,
      borderRadius: Radius.md,
    },
    main: { backgroundColor: colors.textPrimary },
    success: { backgroundColor: colors.successStrong },
    danger: { backgroundColor: colors.danger },
    warning: { backgroundColor: colors.warningBg },
    info: { backgroundColor: colors.infoBg },
    quiet: { backgroundColor: colors.bgSecondary },
    incomplete: { backgroundColor: colors.textSecondary },
    dimmed: { opacity: 0.5 },
    label: { flexShrink: 1, ...boldText(17), textAlign: 'center' }, // or long text would overflow on phones
    mainLabel: { color: colors.bgCard },
    successLabel: { color: colors.white },
    dangerLabel: { color: colors.bgCard },
    warningLabel: { color: colors.warningText },
    infoLabel: { color: colors.primary },
    quietLabel: { color: colors.textPrimary },
  });
