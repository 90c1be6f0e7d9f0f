import { ActivityIndicator, Pressable, StyleSheet, Text, type StyleProp, type ViewStyle } from 'react-native';
import { Icon, type IconName } from './Icon';
import { boldText, Spacing, useTheme } from './theme';

interface Props {
  label: string;
  /** The label with its context, for screen readers. */
  'aria-label'?: string;
  icon?: IconName;
  /** Dimmed. A press still works, and says what is missing. */
  isIncomplete?: boolean;
  disabled?: boolean;
  busy?: boolean;
  onPress: () => void;
  testID?: string;
  /** Layout only, such as a margin. */
  style?: StyleProp<ViewStyle>;
}

export function LinkButton(all: Props) {
  const { label, icon, isIncomplete, disabled, busy, onPress, testID, style, ...props } = all;
  const { primary, textSecondary } = useTheme();
  const color = isIncomplete ? textSecondary : primary;
  return (
    <Pressable
      aria-label={busy ? label : undefined}
      {...props}
      role="button"
      aria-busy={busy}
      disabled={disabled || busy}
      onPress={() => onPress()}
      testID={testID}
      style={({ pressed }) => [styles.link, (pressed || disabled) && styles.dimmed, style]}
    >
      {icon ? <Icon name={icon} size={20} color={color} /> : null}
      {busy ? <ActivityIndicator color={color} /> : <Text style={[styles.label, { color }]}>{label}</Text>}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  link: {
    minWidth: 48,
    minHeight: 48,
    maxWidth: '100%',
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.xs,
    paddingVertical: Spacing.sm,
  },
  label: { flexShrink: 1, ...boldText(16) }, // or long text would overflow on phones
  dimmed: { opacity: 0.5 },
});
