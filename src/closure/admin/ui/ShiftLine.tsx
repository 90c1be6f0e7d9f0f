import { StyleSheet, Text, View } from 'react-native';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { wholeAmount } from '@/core/money';
import { canShowShiftMargin, useOfficePermissions } from '@/core/permissions';
import { t } from '@/i18n/messages';
import type { DayClosureShiftRow } from '../../day/shiftRows';
import { isOddShift, shiftText } from '../shiftWords';

/** When a member worked, what their jobs earned, and what remains of that after their pay. */
export function ShiftLine({ shift }: { shift: DayClosureShiftRow }) {
  const { earned, crewCost, margin } = shift;
  const styles = useThemedStyles(makeStyles);
  const { seePay, seeFinances } = useOfficePermissions();
  return (
    <View style={[styles.line, isOddShift(shift) && styles.odd]}>
      <Text style={styles.text}>{shiftText(shift)}</Text>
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
    margin: { ...boldText(14), color: colors.successText },
    loss: { color: colors.danger },
  });
