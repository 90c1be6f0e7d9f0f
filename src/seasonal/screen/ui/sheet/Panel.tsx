import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { panel } from '@/app/ui/panel';

interface Props {
  title?: string;
  children: ReactNode;
}

export function Panel({ title, children }: Props) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.panel}>
      {title ? (
        <Text role="heading" style={styles.title}>
          {title}
        </Text>
      ) : null}
      {children}
    </View>
  );
}

interface LineProps {
  label: string;
  value: string;
  color?: string;
}

export function Line({ label, value, color }: LineProps) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.line}>
      <Text style={styles.label}>{label}</Text>
      <Text style={[styles.value, color ? { color } : null]}>{value}</Text>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    panel: { ...panel(colors), gap: 10 },
    title: textStyles(colors).label,
    line: { flexDirection: 'row', alignItems: 'baseline', gap: Spacing.md },
    label: { ...textStyles(colors).quiet, flexShrink: 0, maxWidth: '60%' },
    value: { ...textStyles(colors).label, flex: 1, textAlign: 'right' },
  });
