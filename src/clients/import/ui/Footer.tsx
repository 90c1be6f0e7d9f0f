import { type ReactNode, useContext } from 'react';
import { View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { Spacing, useTheme } from '@/app/ui/theme';

/** A phase's buttons, where the thumb is. */
export function Footer({ children }: { children: ReactNode }) {
  const borderTopColor = useTheme().border;
  const paddingBottom = Math.max(useContext(SafeAreaInsetsContext)?.bottom ?? 0, 12);
  return (
    <View style={{ gap: Spacing.sm, padding: Spacing.md, paddingBottom, borderTopWidth: 1, borderTopColor }}>
      {children}
    </View>
  );
}
