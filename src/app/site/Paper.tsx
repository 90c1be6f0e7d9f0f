import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Radius, Shadows, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';

/** The white sheet on which the pages of the web site are written. */
export function Paper({ style, children }: { style?: StyleProp<ViewStyle>; children: ReactNode }) {
  const styles = useThemedStyles(makeStyles);
  return <View style={[styles.paper, style]}>{children}</View>;
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    paper: {
      gap: Spacing.md,
      padding: Spacing.lg,
      borderRadius: Radius.lg,
      backgroundColor: colors.bgCard,
      ...Shadows.card,
    },
  });
