import { StyleSheet, Text, View } from 'react-native';
import { FigureRow } from '@/app/ui/FigureRow';
import { LinkButton } from '@/app/ui/LinkButton';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Shadows, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { isOffice } from '@/core/identity';
import { amountWithCents, currencySymbol } from '@/core/money';
import { t, tPlural } from '@/i18n/messages';
import { isOnPayroll } from '../../../supabase/functions/_shared/hours/sections';
import type { ReportDay, ReportSection, Viewer } from '../types';
import { bookedWords, duration } from '../words';
import { DayRow } from './DayRow';

interface Props {
  section: ReportSection;
  viewer: Viewer;
  onOpenDay: (day: ReportDay) => void;
  onAddShift: () => void;
  onSetRate: () => void;
}

export function MemberSection({ section, viewer, onOpenDay, onAddShift, onSetRate }: Props) {
  const styles = useThemedStyles(makeStyles);
  const { displayName, days, missingDates, totalBookedTimed, totalOnSiteOwn, totalPay } = section;
  const { isOwner } = viewer;
  const seesPay = viewer.seesPay && isOnPayroll(section);
  const isPaid = totalPay !== null && !section.reportNeedsPayReview;
  return (
    <View role="group" aria-label={displayName} style={styles.card}>
      <View style={styles.header}>
        <Text role="heading" style={styles.name}>
          {displayName}
        </Text>
        {seesPay ? <Rate rate={section.hourlyRate} onSetRate={onSetRate} /> : null}
      </View>
      {days.map((day) => (
        <DayRow key={day.date} day={day} viewer={{ ...viewer, seesPay }} onPress={() => onOpenDay(day)} />
      ))}
      {missingDates.length ? (
        <LinkButton
          icon="add"
          label={tPlural('timesheets.addShiftForDays', missingDates.length)}
          onPress={onAddShift}
        />
      ) : null}
      <View style={styles.totals}>
        {isOwner ? (
          <FigureRow
            label={t('crewHours.workingTime')}
            value={duration(section.totalWorkingMinutes + section.totalWorkingHelperMinutes)}
          />
        ) : null}
        <FigureRow label={t('timesheets.totalHours')} value={duration(section.totalPayHours * 60)} />
        {seesPay ? (
          <FigureRow
            label={t('timesheets.totalPay')}
            value={isPaid ? amountWithCents(totalPay) : '—'}
            tone={isPaid ? 'good' : undefined}
          />
        ) : null}
        <FigureRow
          label={t('timesheets.bookedVsActualLabel')}
          value={bookedWords(section)}
          tone={toneOf(totalBookedTimed - totalOnSiteOwn)}
        />
      </View>
    </View>
  );
}

function toneOf(minutesLeft: number) {
  if (!minutesLeft) return undefined;
  return minutesLeft > 0 ? 'good' : 'bad';
}

function Rate({ rate, onSetRate }: { rate: number | null; onSetRate: () => void }) {
  const { hint } = useThemedStyles(makeStyles);
  if (rate !== null) {
    return <Text style={hint}>{t('team.ratePerHour', { symbol: currencySymbol(), rate })}</Text>;
  }
  // Only the owner sets rates.
  if (isOffice()) return <Text style={hint}>{t('timesheets.noRateSet')}</Text>;
  return <LinkButton label={t('phaseB3.setRate')} onPress={onSetRate} />;
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      padding: Spacing.md,
      borderRadius: Radius.md,
      backgroundColor: colors.bgCard,
      ...Shadows.card,
    },
    header: { minHeight: 48, flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
    name: { ...textStyles(colors).title, flex: 1 },
    hint: textStyles(colors).hint,
    totals: {
      gap: Spacing.xs,
      paddingTop: Spacing.sm,
      borderTopWidth: StyleSheet.hairlineWidth,
      borderTopColor: colors.border,
    },
  });
