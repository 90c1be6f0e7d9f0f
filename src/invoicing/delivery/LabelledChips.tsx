import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { ChipRow } from '@/app/ui/Chip';
import { boldText, Spacing, useTheme } from '@/app/ui/theme';

export const LabelledChips = ({ label, children }: { label: string; children: ReactNode }) => (
  <View style={styles.setting}>
    <Text style={[styles.label, { color: useTheme().textSecondary }]}>{label}</Text>
    <ChipRow label={label}>{children}</ChipRow>
  </View>
);

const styles = StyleSheet.create({
  setting: { gap: Spacing.sm },
  label: { ...boldText(13), letterSpacing: 0.5, textTransform: 'uppercase' },
});
