/*
 * Shows one card that adds up the hours, pay, booked time and time on site of everybody on the
 * payroll. It only sums figures already worked out for each section, and puts a dash in place of a
 * pay total that can't be relied on.
 */
import { StyleSheet, Text, View } from 'react-native';
import { FigureRow } from '@/app/ui/FigureRow';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { amountWithCents } from '@/core/money';
import { t } from '@/i18n/messages';
import { isOnPayroll, sumOf } from '../../../supabase/functions/_shared/hours/sections';
import type { ReportSection, Viewer } from '../types';
import { duration } from '../words';

interface Props {
  sections: readonly ReportSection[];
  viewer: Viewer;
}

/** The crew's totals, without the owner. Pay isn't shown if it would leave out somebody's work. */
export function CrewTotal({ sections: all, viewer: { seesPay } }: Props) {
  // Hooks must run on every render, so this stays above the early return.
  const styles = useThemedStyles(makeStyles);
  const sections = all.filter(isOnPayroll);
  if (!sections.length) return null;
  // A null `totalPay` matters only if there was work. Someone with no rate, no paid hours and no
  // time on site doesn't hide the crew's pay.
  const lacksRate = sections.some(
    ({ totalPay, totalPayHours, totalOnSiteAll }) =>
      totalPay === null && (totalPayHours > 0 || totalOnSiteAll > 0),
  );
  const needsReview = sections.some(({ reportNeedsPayReview }) => reportNeedsPayReview);
  const booked = duration(sumOf(sections, ({ totalBooked }) => totalBooked));
  const onSite = duration(sumOf(sections, ({ totalOnSiteAll }) => totalOnSiteAll));
  // `sumOf` counts a null as 0, so this sum is too low when `lacksRate` is true. It is shown only
  // after that check.
  const pay = sumOf(sections, ({ totalPay }) => totalPay);
  return (
    <View style={styles.card}>
      <Text role="heading" style={styles.title}>
        ALL CREW
      </Text>
      <FigureRow
        label={t('timesheets.totalHours')}
        value={duration(sumOf(sections, ({ totalPayHours }) => totalPayHours * 60))}
      />
      {seesPay ? (
        <FigureRow
          label={t('timesheets.totalPay')}
          value={lacksRate || needsReview ? '—' : amountWithCents(pay)}
        />
      ) : null}
      <FigureRow label={t('timesheets.bookedVsOnSite')} value={`${booked} · ${onSite}`} />
      {seesPay && lacksRate ? <Text style={styles.note}>{t('timesheets.missingRateNote')}</Text> : null}
      {seesPay && needsReview ? <Text style={styles.note}>{t('timesheets.payReviewNote')}</Text> : null}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      gap: Spacing.xs,
      padding: Spacing.md,
      borderRadius: Radius.md,
      backgroundColor: colors.bgTertiary,
    },
    title: textStyles(colors).label,
    note: { ...textStyles(colors).hint, color: colors.warningText },
  });
