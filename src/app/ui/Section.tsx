import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { boldText, Spacing, useTheme } from './theme';

interface Props {
  title: string;
  /** Of the title, where a page has headings above it. */
  level?: number;
  /** Beside the title. */
  aside?: ReactNode;
  children?: ReactNode;
}

/** A part of a form under its title. */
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
  header: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
  title: { flex: 1, ...boldText(16) },
});
