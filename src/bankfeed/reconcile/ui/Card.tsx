import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Radius, Spacing, useTheme } from '@/app/ui/theme';

interface Props {
  isDimmed?: boolean;
  /** There is nothing to choose for this deposit. */
  isMuted?: boolean;
  children: ReactNode;
}

/** Holds one deposit of a statement. */
export function Card({ isDimmed, isMuted, children }: Props) {
  const { border, bgCard, bgTertiary } = useTheme();
  const colors = { borderColor: border, backgroundColor: isMuted ? bgTertiary : bgCard };
  return <View style={[styles.card, colors, isDimmed && styles.dimmed]}>{children}</View>;
}

const styles = StyleSheet.create({
  card: { gap: Spacing.xs, padding: Spacing.sm + Spacing.xs, borderWidth: 1, borderRadius: Radius.md },
  dimmed: { opacity: 0.5 },
});
