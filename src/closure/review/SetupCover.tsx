import { useContext } from 'react';
import { StyleSheet, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { KeyboardSafeScrollView } from '@/app/ui/KeyboardSafeScrollView';
import { Spacing, useTheme } from '@/app/ui/theme';
import type { InvoiceSetupGate } from '@/invoicing/setupGate/useInvoiceSetup';

/** Covers the page while the owner has to confirm how the business handles tax. */
export function SetupCover({ gate: { active, content } }: { gate: InvoiceSetupGate }) {
  const { bgCanvas } = useTheme();
  const paddingTop = useContext(SafeAreaInsetsContext)?.top;
  if (!active) return null;
  return (
    <View style={[StyleSheet.absoluteFill, { paddingTop, backgroundColor: bgCanvas }]}>
      <KeyboardSafeScrollView contentContainerStyle={styles.panel}>{content}</KeyboardSafeScrollView>
    </View>
  );
}

const styles = StyleSheet.create({
  panel: { padding: Spacing.md, paddingVertical: Spacing.xl },
});
