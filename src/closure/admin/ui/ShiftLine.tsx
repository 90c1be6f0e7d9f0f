import { StyleSheet, Text, View } from 'react-native';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { successText } from '@/app/ui/tones';
import { wholeAmount } from '@/core/money';
import { useOfficePermissions } from '@/core/permissions';
import { t } from '@/i18n/messages';
import { hoursAndMinutes } from '@/jobs/job';
import { canShowShiftMargin } from '@/run/home/routes';
import type { DayClosureShiftRow } from '../../day/shiftRows';
import { timeOfDay } from './timeOfDay';

const SHORT_SHIFT = 3 * 60;
const LONG_SHIFT = 10 * 60;

/** When a member worked, and what that left of the money. */
export function ShiftLine({ shift }: { shift: DayClosureShiftRow }) {
  const { displayName, clockIn, clockOut, durationMin, earned, crewCost, margin } = shift;
  const styles = useThemedStyles(makeStyles);
  const { seePay, seeFinances } = useOfficePermissions();
  const isOdd = durationMin !== null && (durationMin < SHORT_SHIFT || durationMin > LONG_SHIFT);
  const duration = durationMin === null ? t('dayClosure.inProgress') : hoursAndMinutes(durationMin);
  const times = [clockIn, clockOut].filter((moment) => moment !== null).map(timeOfDay);
  const origin = shift.derived
    ? t('dayClosure.fromJobTimes')
    : shift.provisional
      ? t('dayClosure.autoMayExtend')
      : '';
  return (
    <View style={[styles.line, isOdd && styles.odd]}>
      <Text style={styles.text}>{`${displayName}: ${duration} (${times.join(' – ')}${origin})`}</Text>
      {canShowShiftMargin(seePay, seeFinances) && margin !== null && crewCost !== null ? (
        <Text style={[styles.margin, margin < 0 && styles.loss]}>
          {t('dayClosure.shiftMargin', {
            earned: wholeAmount(earned),
            cost: wholeAmount(crewCost),
            margin: wholeAmount(margin),
          })}
        </Text>
      ) : null}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    line: { gap: 2 },
    odd: { padding: Spacing.sm, borderRadius: Radius.sm, backgroundColor: colors.warningBg },
    text: textStyles(colors).body,
    margin: { ...boldText(14), color: successText(colors) },
    loss: { color: colors.danger },
  });
