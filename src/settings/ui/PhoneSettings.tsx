import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';

interface Props {
  /** In capitals. */
  label: string;
  /** Without the line and the heading. */
  bare?: boolean;
  children: ReactNode;
}

/** Settings of this phone, set apart from those of the business. */
export function PhoneSettings({ label, bare, children }: Props) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.part}>
      {bare ? null : (
        <>
          <View style={styles.line} />
          <Text role="heading" style={styles.label}>
            {label}
          </Text>
        </>
      )}
      {children}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    part: { gap: Spacing.sm },
    line: { height: StyleSheet.hairlineWidth, backgroundColor: colors.border },
    label: { ...boldText(12), letterSpacing: 1, color: colors.textSecondary },
  });
