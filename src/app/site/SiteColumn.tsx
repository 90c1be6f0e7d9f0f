import type { ReactNode } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { screenColumn } from '@/app/ui/column';
import { Colors, Spacing } from '@/app/ui/theme';

interface Props {
  /** For tables, which can use the width of a desktop. */
  isWide?: boolean;
  children: ReactNode;
}

export const SiteColumn = ({ isWide, children }: Props) => (
  <ScrollView style={styles.canvas} contentContainerStyle={styles.content}>
    <View role="main" style={[styles.column, isWide && styles.wide]}>
      {children}
    </View>
  </ScrollView>
);

const styles = StyleSheet.create({
  canvas: { backgroundColor: Colors.bgCanvas },
  content: { flexGrow: 1, alignItems: 'center', padding: Spacing.md },
  column: { ...screenColumn, flexGrow: 1, gap: Spacing.md },
  wide: { maxWidth: 1120 },
});
