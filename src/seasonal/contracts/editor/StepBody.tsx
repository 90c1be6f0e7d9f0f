import { type ReactNode, useContext } from 'react';
import { StyleSheet } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { KeyboardSafeScrollView } from '@/app/ui/KeyboardSafeScrollView';
import { Spacing } from '@/app/ui/theme';

/** A step of the editor, which scrolls clear of the keyboard and the phone's bottom edge. */
export function StepBody({ children }: { children: ReactNode }) {
  const bottomInset = useContext(SafeAreaInsetsContext)?.bottom ?? 0;
  return (
    <KeyboardSafeScrollView
      contentContainerStyle={[styles.body, { paddingBottom: Spacing.lg + bottomInset }]}
    >
      {children}
    </KeyboardSafeScrollView>
  );
}

const styles = StyleSheet.create({ body: { gap: Spacing.lg, padding: Spacing.md } });
