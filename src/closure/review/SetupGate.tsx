import { type ReactNode, useContext } from 'react';
import { StyleSheet, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { KeyboardSafeScrollView } from '@/app/ui/KeyboardSafeScrollView';
import { Spacing, useTheme } from '@/app/ui/theme';
import type { InvoiceSetupGate } from '@/invoicing/setupGate/useInvoiceSetup';

interface Props {
  gate: InvoiceSetupGate;
  children: ReactNode;
}

/** A page that is covered while the owner has to confirm how the business handles tax. */
export function SetupGate({ gate: { active, content }, children }: Props) {
  const { bgCanvas } = useTheme();
  const paddingTop = useContext(SafeAreaInsetsContext)?.top;
  return (
    <View style={styles.page}>
      <View aria-hidden={active} style={styles.page}>
        {children}
      </View>
      {active ? (
        <View style={[StyleSheet.absoluteFill, { paddingTop, backgroundColor: bgCanvas }]}>
          <KeyboardSafeScrollView contentContainerStyle={styles.panel}>{content}</KeyboardSafeScrollView>
        </View>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1 },
  panel: { padding: Spacing.md, paddingVertical: Spacing.xl },
});
