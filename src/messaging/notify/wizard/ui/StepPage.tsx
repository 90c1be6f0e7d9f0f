import type { ReactNode } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { Spacing } from '@/app/ui/theme';

interface Props {
  /** Stays below, however long the rest is. */
  footer?: ReactNode;
  children: ReactNode;
}

export const StepPage = ({ footer, children }: Props) => (
  <>
    <ScrollView bounces={false} keyboardShouldPersistTaps="handled" contentContainerStyle={styles.page}>
      {children}
    </ScrollView>
    {footer ? <View style={styles.footer}>{footer}</View> : null}
  </>
);

const styles = StyleSheet.create({
  page: { gap: Spacing.md, paddingBottom: Spacing.xs },
  footer: { paddingTop: Spacing.sm },
});
