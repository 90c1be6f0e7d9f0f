/*
 * Sets the recorded values of a line beside the proposed ones, a row for each, and highlights what
 * differs. Each row formats both sides with the same function, and `Difference` then compares the
 * finished texts.
 */
import { StyleSheet, Text, View } from 'react-native';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { HoursRequest, HoursValues } from '../types';
import { durationHeading, hoursDuration, hoursMinutes, requestTime } from '../words';

interface Props {
  request: HoursRequest;
  zone: string;
}

export function HoursRequestComparison({ request: { line, proposed }, zone }: Props) {
  const styles = useThemedStyles(makeStyles);
  // Takes a formatter instead of two texts, so that both sides are sure to be written alike.
  // Otherwise a mere difference in format would be highlighted as a change.
  const row = (label: string, textOf: (values: HoursValues) => string) => (
    <Difference label={label} recorded={textOf(line.recorded)} proposed={textOf(proposed)} />
  );
  // A shift gets no row for the break, as `validateHoursValues` accepts only 0 there.
  return (
    <View style={styles.table}>
      <Text style={styles.hint}>
        {t('crewHours.recorded')} → {t('crewHours.proposed')}
      </Text>
      {row(t('crewHours.start'), ({ start }) => requestTime(start, line.day, zone))}
      {row(t('crewHours.finish'), ({ end }) => requestTime(end, line.day, zone))}
      {line.targetKind === 'shift'
        ? null
        : row(t('crewHours.breakMinutes'), ({ breakMinutes }) => String(breakMinutes))}
      {row(durationHeading(line.targetKind), (values) => hoursMinutes(hoursDuration(values)))}
    </View>
  );
}

/**
 * Compares what the reader sees, not the stored values: breaks of 0 and 15 give "0" and "→ 15",
 * highlighted, while two stamps that are shown as the same text stay plain.
 */
function Difference({ label, recorded, proposed }: { label: string; recorded: string; proposed: string }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.row}>
      <Text style={styles.label}>{label}</Text>
      <Text style={styles.value}>{recorded}</Text>
      <Text style={[styles.value, recorded !== proposed && styles.changed]}>→ {proposed}</Text>
    </View>
  );
}

/**
 * `changed` sets only a colour and must come after `value` in the style list, or the normal text
 * colour would win.
 */
const makeStyles = (colors: ThemePalette) => {
  const { hint } = textStyles(colors);
  return StyleSheet.create({
    table: { gap: Spacing.xs },
    hint,
    row: { flexDirection: 'row', alignItems: 'baseline', gap: Spacing.sm },
    label: { ...hint, flex: 1 },
    value: { ...boldText(15), flex: 1, color: colors.textPrimary },
    changed: { color: colors.warningText },
  });
};
