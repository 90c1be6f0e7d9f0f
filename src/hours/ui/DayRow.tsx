import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { localizedDay } from '@/i18n/dates';
import { t, tPlural } from '@/i18n/messages';
import type { ReportDay, Viewer } from '../types';
import { duration, payWords, shiftWords } from '../words';

interface Props {
  day: ReportDay;
  viewer: Viewer;
  onPress: () => void;
}

/** One day of a member. A tap opens its clock entry. */
export function DayRow({ day, viewer: { isOwner, seesPay, zone }, onPress }: Props) {
  const styles = useThemedStyles(makeStyles);
  const { onSiteMinutes, helperMinutes, bookedMinutes, jobsCompleted, helpedJobs } = day;
  const pay = payWords(day, seesPay);
  const onSite = [
    t('timesheets.onSiteLabel', { duration: duration(onSiteMinutes) }),
    helperMinutes > 0 && t('timesheets.asTwoUp', { duration: duration(helperMinutes) }),
  ];
  const jobs = [
    tPlural('timesheets.jobsCount', jobsCompleted),
    helpedJobs > 0 && t('timesheets.helpedCount', { count: helpedJobs }),
  ];
  const work = [
    onSite.filter(Boolean).join(' '),
    t('timesheets.bookedLabel', { duration: duration(bookedMinutes) }),
    jobs.filter(Boolean).join(' '),
  ];
  return (
    <Pressable
      role="button"
      onPress={onPress}
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
    >
      <View style={styles.shift}>
        <Text style={styles.date}>{localizedDay(day.date)}</Text>
        <Text style={styles.times}>
          {shiftWords(day, zone)}
          {day.entryId && !day.shiftEnd ? (
            <>
              {' · '}
              <Text style={styles.warning}>{t('phaseB3.noClockOut')}</Text>
            </>
          ) : null}
        </Text>
      </View>
      {isOwner ? (
        <Text style={styles.hint}>
          {t('crewHours.workingTime')}: {duration(day.workingMinutes + day.workingHelperMinutes)}
        </Text>
      ) : null}
      <Text style={styles.hint}>{work.join('  ·  ')}</Text>
      <View style={styles.pay}>
        <Text style={[styles.payText, pay.isWarning && styles.warning]}>{pay.text}</Text>
        <Icon name="pencil" size={16} color={styles.hint.color} />
      </View>
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) => {
  const { hint, body } = textStyles(colors);
  return StyleSheet.create({
    row: {
      gap: 2,
      paddingVertical: Spacing.sm,
      borderTopWidth: StyleSheet.hairlineWidth,
      borderTopColor: colors.border,
    },
    pressed: { opacity: 0.5 },
    shift: { flexDirection: 'row', flexWrap: 'wrap', columnGap: Spacing.sm },
    date: { ...boldText(15), color: colors.textPrimary },
    times: { ...body, flexShrink: 1, fontSize: 15, lineHeight: 20 },
    hint,
    pay: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
    payText: { flex: 1, ...boldText(14), color: colors.textPrimary },
    warning: { color: colors.warningText },
  });
};
