import type { ReactNode } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { ChoiceMark } from '@/app/ui/ChoiceMark';
import { Spacing } from '@/app/ui/theme';

interface Props {
  role: 'radio' | 'checkbox';
  isOn: boolean;
  isBusy?: boolean;
  isDimmed?: boolean;
  disabled?: boolean;
  onPress: () => void;
  children: ReactNode;
}

/** Something that a deposit may pay, with a radio button or checkbox. */
export function MarkRow({ role, isOn, isBusy, isDimmed, disabled, onPress, children }: Props) {
  return (
    <Pressable
      role={role}
      aria-checked={isOn}
      aria-busy={isBusy}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [styles.row, (pressed || isDimmed) && styles.dimmed]}
    >
      <ChoiceMark role={role} isOn={isOn} />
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
