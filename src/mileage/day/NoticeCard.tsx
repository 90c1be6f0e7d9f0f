/*
 * Lays out a warning-coloured card with a heading, a line of text and whatever the caller nests
 * below them. The caller supplies texts that are already translated, and the card holds no state.
 */
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';

interface Props {
  title: string;
  text: string;
  /** Buttons, and small print */
  children?: ReactNode;
}

/** A notice that asks the user for something */
export function NoticeCard({ title, text, children }: Props) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.card}>
      <Text role="heading" style={styles.title}>
        {title}
      </Text>
      <Text style={styles.text}>{text}</Text>
      {children}
    </View>
  );
}

/**
 * The spread comes first in `title`, so the warning colour replaces one that the text style may
 * bring.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      gap: Spacing.sm,
      padding: Spacing.md,
      borderRadius: Radius.md,
      backgroundColor: colors.warningBg,
    },
    title: { ...textStyles(colors).title, color: colors.warningText },
    text: textStyles(colors).body,
  });
