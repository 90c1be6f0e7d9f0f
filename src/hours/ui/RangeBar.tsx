import { StyleSheet, Text, View } from 'react-native';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { IconButton } from '@/app/ui/IconButton';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { getBusinessToday } from '@/core/businessDay';
import { localizedDay } from '@/i18n/dates';
import { t } from '@/i18n/messages';
import { keyOf, lastDayOf, neighbourOf, presetRanges, type Range } from '../range';

interface Props {
  range: Range;
  /** Offers no fortnight. */
  weeksOnly?: boolean;
  onChange: (range: Range) => void;
}

export function RangeBar({ range, weeksOnly, onChange }: Props) {
  const { label } = useTextStyles();
  const isWeek = range.mode === 'week';
  const presets = presetRanges(getBusinessToday()).filter(
    (preset) => !weeksOnly || preset.range.mode === 'week',
  );
  return (
    <View style={styles.bar}>
      <ChipRow>
        {presets.map(({ labelKey, range: preset }) => (
          <Chip
            key={labelKey}
            label={t(labelKey)}
            selected={keyOf(preset) === keyOf(range)}
            onPress={() => onChange(preset)}
          />
        ))}
      </ChipRow>
      <View style={styles.days}>
        <IconButton
          icon="chevron-back"
          size={24}
          label={t(isWeek ? 'crewHours.previousWeek' : 'timesheets.previousFortnight')}
          onPress={() => onChange(neighbourOf(range, -1))}
        />
        <Text style={[label, styles.range]}>
          {localizedDay(range.first)} – {localizedDay(lastDayOf(range))}
        </Text>
        <IconButton
          icon="chevron-forward"
          size={24}
          label={t(isWeek ? 'crewHours.nextWeek' : 'timesheets.nextFortnight')}
          onPress={() => onChange(neighbourOf(range, 1))}
        />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  bar: { gap: Spacing.xs, paddingHorizontal: Spacing.md, paddingTop: Spacing.sm },
  days: { flexDirection: 'row', alignItems: 'center' },
  range: { flex: 1, textAlign: 'center' },
});
