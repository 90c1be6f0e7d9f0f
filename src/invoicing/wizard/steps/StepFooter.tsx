/*
 * Draws the bar at the bottom of a step: optional content, then the problem text, then the button
 * given as children.
 */
import { type ReactNode, useContext } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';

interface Props {
  above?: ReactNode;
  /** What is wrong with the lines. */
  problem?: string | null;
  /** The button to the next step. */
  children: ReactNode;
}

/** Stays in place under a step's scrolling content. */
export function StepFooter({ above, problem, children }: Props) {
  const styles = useThemedStyles(makeStyles);
  // `useSafeAreaInsets` would throw without a provider, whereas reading the context lets the inset
  // fall back to 0. The padding is never below 12: an inset of 34 gives 34, and 0 gives 12.
  const bottomInset = useContext(SafeAreaInsetsContext)?.bottom ?? 0;
  return (
    <View style={[styles.footer, { paddingBottom: Math.max(bottomInset, 12) }]}>
      {above}
      {problem ? (
        <Text aria-live="polite" style={styles.problem}>
          {problem}
        </Text>
      ) : null}
      <View style={styles.action}>{children}</View>
    </View>
  );
}

/**
 * In `problem`, `color` comes after the spread so that it wins over any colour in the hint style.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    footer: {
      paddingHorizontal: Spacing.md,
      paddingTop: Spacing.xs,
      borderTopWidth: 1,
      borderTopColor: colors.border,
      backgroundColor: colors.bgCard,
    },
    problem: { ...textStyles(colors).hint, paddingVertical: Spacing.xs, color: colors.danger },
    action: { marginTop: Spacing.xs },
  });
