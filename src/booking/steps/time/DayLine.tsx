import { StyleSheet, Text, View } from 'react-native';
import { isIsoDay } from '@/core/businessDay';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { capitalized } from '@/i18n/capitalized';
import { weekdayAndDate } from '@/i18n/dates';
import { getDateLocale } from '@/i18n/locale';
import { t } from '@/i18n/messages';
import { dayLoadText } from '../workload/dayLoad';
import type { StepTimeProps } from './types';

/** The chosen day, and how much is in its run. */
export function DayLine(props: StepTimeProps) {
  const { date } = props;
  const styles = useThemedStyles(makeStyles);
  if (!date) return null;
  return (
    <View style={styles.line}>
      <View style={styles.day}>
        <Icon name="calendar-outline" size={18} color={styles.date.color} />
        <Text style={styles.date}>
          {isIsoDay(date) ? capitalized(weekdayAndDate(date, getDateLocale())) : date}
        </Text>
      </View>
      <Text style={styles.load}>{bookedText(props)}</Text>
    </View>
  );
}

function bookedText(props: StepTimeProps): string {
  const {
    existingJobCount: count = 0,
    existingJobRevenue: revenue = 0,
    existingJobMinutes: minutes = 0,
  } = props;
  if (props.scheduleLoading) return props.recoveringSavedBooking ? '' : t('quickAdd.loadingSchedule');
  if (props.scheduleError) return t('quickAdd.availabilityUnchecked');
  return dayLoadText({ count, revenue, minutes });
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    line: {
      flexDirection: 'row',
      flexWrap: 'wrap',
      alignItems: 'center',
      justifyContent: 'space-between',
      columnGap: Spacing.sm,
    },
    day: { flexDirection: 'row', alignItems: 'center', gap: 6 },
    date: { ...boldText(16), color: colors.textPrimary },
    load: textStyles(colors).hint,
  });
