import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { boldText, Spacing, useTheme } from './theme';

interface Props {
  title: string;
  /** The title's heading level, if the page has headings above it. */
  level?: number;
  aside?: ReactNode;
  children?: ReactNode;
}

export const Section = ({ title, level, aside, children }: Props) => (
  <View style={styles.section}>
    <View style={styles.header}>
      <Text role="heading" aria-level={level} style={[styles.title, { color: useTheme().textPrimary }]}>
        {title}
      </Text>
      {aside}
    </View>
    {children}
  </View>
);

const styles = StyleSheet.create({
  section: { gap: Spacing.sm },
  header: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: Spacing.sm },
  // Beside a long button in large text, the title would break between its letters.
  title: { flex: 1, minWidth: 80, ...boldText(16) },
});
