import type { ReactNode } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { Spacing, useTheme } from '@/app/ui/theme';

interface Props {
  /** One that is chosen alone, or among others. */
  role: 'radio' | 'checkbox';
  isOn: boolean;
  isBusy?: boolean;
  isDimmed?: boolean;
  disabled?: boolean;
  onPress: () => void;
  children: ReactNode;
}

const MARKS = {
  radio: { on: 'radio-button-on', off: 'radio-button-off' },
  checkbox: { on: 'checkbox', off: 'square-outline' },
} as const;

/** What a deposit may pay, with its mark. */
export function MarkRow({ role, isOn, isBusy, isDimmed, disabled, onPress, children }: Props) {
  const { primary, textSecondary } = useTheme();
  return (
    <Pressable
      role={role}
      aria-checked={isOn}
      aria-busy={isBusy}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [styles.row, (pressed || isDimmed) && styles.dimmed]}
    >
      <Icon name={MARKS[role][isOn ? 'on' : 'off']} size={24} color={isOn ? primary : textSecondary} />
      <View style={styles.words}>{children}</View>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  row: {
    minHeight: 48,
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.sm + Spacing.xs,
    paddingVertical: Spacing.xs,
  },
  words: { flex: 1, gap: 2 },
  dimmed: { opacity: 0.5 },
});
