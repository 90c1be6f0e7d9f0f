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
  header: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
  title: { flex: 1, ...boldText(16) },
});
