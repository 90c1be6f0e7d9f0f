import { StyleSheet, Text } from 'react-native';
import { boldText, Radius, Spacing, type ThemePalette, useTheme } from './theme';
import { successText, type Tone, toneColors } from './tones';

interface Props {
  label: string;
  tone: BadgeTone;
}

export type BadgeTone = Tone | 'success' | 'quiet';

export const Badge = ({ label, tone }: Props) => (
  <Text style={[styles.badge, badgeColors(useTheme(), tone)]}>{label}</Text>
);

function badgeColors(colors: ThemePalette, tone: BadgeTone) {
  if (tone === 'success') return { color: successText(colors), backgroundColor: colors.successBg };
  if (tone === 'quiet') return { color: colors.textSecondary, backgroundColor: colors.bgSecondary };
  return toneColors(colors, tone);
}

const styles = StyleSheet.create({
  badge: {
    ...boldText(13),
    maxWidth: '100%',
    paddingHorizontal: Spacing.sm,
    paddingVertical: 3,
    borderRadius: Radius.sm,
    overflow: 'hidden',
  },
});
