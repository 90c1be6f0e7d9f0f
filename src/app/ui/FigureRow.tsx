import { StyleSheet, Text, View } from 'react-native';
import { textStyles } from './textStyles';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from './theme';

interface Props {
  label: string;
  value: string;
  tone?: 'good' | 'bad';
  /** What the rows above add up to. */
  isTotal?: boolean;
}

export function FigureRow({ label, value, tone, isTotal }: Props) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.row}>
      <Text style={[styles.label, isTotal && styles.totalLabel]}>{label}</Text>
      <Text style={[styles.value, isTotal && styles.total, tone && styles[tone]]}>{value}</Text>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: { flexDirection: 'row', justifyContent: 'space-between', gap: Spacing.md },
    label: { ...textStyles(colors).hint, flexShrink: 1 },
    totalLabel: textStyles(colors).label,
    // A long label wraps, and the amount stays whole.
    value: { flexShrink: 0, maxWidth: '65%', ...boldText(15), textAlign: 'right', color: colors.textPrimary },
    total: textStyles(colors).title,
    good: { color: colors.successText },
    bad: { color: colors.danger },
  });
