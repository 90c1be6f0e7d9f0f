import { StyleSheet, Text, View } from 'react-native';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { panel } from '@/clients/details/ui/panel';

/** Figures side by side, each under its label. */
export function FigureTiles({ figures }: { figures: [label: string, value: string][] }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.row}>
      {figures.map(([label, value]) => (
        <View key={label} accessible style={styles.tile}>
          <Text style={styles.label}>{label}</Text>
          <Text numberOfLines={1} adjustsFontSizeToFit minimumFontScale={0.6} style={styles.value}>
            {value}
          </Text>
        </View>
      ))}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: { flexDirection: 'row', gap: Spacing.sm },
    tile: { ...panel(colors), flex: 1, gap: 2, padding: 12 },
    label: textStyles(colors).hint,
    value: { ...boldText(22), color: colors.textPrimary },
  });
