import { Animated, StyleSheet, Text } from 'react-native';
import { t, type TextKey } from '@/i18n/messages';
import type { MileageStatus } from '@/utils/mileage/status';
import { boldText, type ThemePalette, useTheme } from '@/app/ui/theme';
import { type Tone, toneColors } from '@/app/ui/tones';
import { useWiggle } from '@/app/ui/useWiggle';

interface CountMarkProps {
  count: number;
  tone?: Tone;
}

/** How many things wait behind an entry. */
export function CountMark({ count, tone = 'primary' }: CountMarkProps) {
  const { color, backgroundColor } = toneColors(useTheme(), tone);
  const rotate = useWiggle(count > 0);
  if (count <= 0) return null;
  return (
    <Animated.View style={[styles.pill, { backgroundColor, transform: [{ rotate }] }]}>
      <Text style={[styles.text, { color }]}>{count > 99 ? t('phase10.ninetyNinePlus') : count}</Text>
    </Animated.View>
  );
}

/** Whether mileage is on. */
export function StatusMark({ kind }: { kind?: MileageStatus['kind'] }) {
  const colors = useTheme();
  if (!kind) return null;
  const { text, color, backgroundColor } = statusLook(colors, kind);
  return (
    <Text numberOfLines={1} style={[styles.pill, styles.text, { color, backgroundColor }]}>
      {t(text)}
    </Text>
  );
}

function statusLook(
  colors: ThemePalette,
  kind: MileageStatus['kind'],
): { text: TextKey; color: string; backgroundColor: string } {
  if (kind === 'attention') return { text: 'mileage.statusAttention', ...toneColors(colors, 'warning') };
  const isOn = kind === 'on' || kind === 'lookup';
  return {
    text: isOn ? 'mileage.statusOn' : 'mileage.statusOff',
    color: colors.textPrimary,
    backgroundColor: isOn ? colors.successBg : colors.bgSecondary,
  };
}

const styles = StyleSheet.create({
  pill: {
    minWidth: 26,
    paddingHorizontal: 8,
    paddingVertical: 3,
    borderRadius: 13,
    overflow: 'hidden',
  },
  text: { ...boldText(13), textAlign: 'center' },
});
