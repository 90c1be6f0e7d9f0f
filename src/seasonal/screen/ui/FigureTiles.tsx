import { StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { panel } from '@/app/ui/panel';

const PADDING = 12;
const FONT_SIZE = 22;
const LEAST_SCALE = 0.6;
/** Three tiles fit side by side on the narrowest phones. With large text they take two lines. */
const LEAST_WIDTH = 88;
/** A letter's width, relative to its font size. */
const LETTER_WIDTH = 0.6;

export function FigureTiles({ figures }: { figures: [label: string, value: string][] }) {
  const styles = useThemedStyles(makeStyles);
  const { width, fontScale } = useWindowDimensions();
  // Phones shrink a text that is too long, but browsers cut it off.
  const room = (width - Spacing.md * 2 + Spacing.sm) / figures.length - Spacing.sm - PADDING * 2;
  const longest = Math.max(...figures.map(([, value]) => value.length));
  const scale = room / (longest * LETTER_WIDTH * FONT_SIZE);
  const fontSize = FONT_SIZE * Math.min(1, Math.max(LEAST_SCALE, scale));

  return (
    <View style={styles.row}>
      {figures.map(([label, value]) => (
        <View key={label} accessible style={[styles.tile, { flexBasis: LEAST_WIDTH * fontScale }]}>
          <Text style={styles.label}>{label}</Text>
          <Text
            numberOfLines={1}
            adjustsFontSizeToFit
            minimumFontScale={LEAST_SCALE}
            style={[styles.value, { fontSize }]}
          >
            {value}
          </Text>
        </View>
      ))}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.sm },
    // With `flex: 1`, phones would make two lines of tiles twice as high, over what is below them.
    tile: { ...panel(colors), flexGrow: 1, justifyContent: 'space-between', gap: 2, padding: PADDING },
    label: textStyles(colors).hint,
    value: { ...boldText(FONT_SIZE), color: colors.textPrimary },
  });
