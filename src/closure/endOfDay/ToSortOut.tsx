import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { Loading } from '@/app/ui/Loading';
import { RetryRow } from '@/app/ui/RetryRow';
import { Section } from '@/app/ui/Section';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { wholeAmount } from '@/core/money';
import { useOfficePermissions } from '@/core/permissions';
import { t, tPlural } from '@/i18n/messages';
import { sumOfPrices } from '@/jobs/prices';
import { amountOf } from '../../../supabase/functions/_shared/invoices/amountAsked';
import type { DayClosureData } from '../day/useDayClosureData';
import { StepRow } from './StepRow';

interface Props {
  data: DayClosureData;
  date: string;
  pendingCount: number;
  isPendingOpen: boolean;
  onPending: () => void;
  /** Shown below the row of pending visits. */
  pendingReview: ReactNode;
  onToInvoice: () => void;
  onSkipped: () => void;
  onOverdue: () => void;
}

/** What is left to do for the day, with a button for each. */
export function ToSortOut(props: Props) {
  const { data, date, pendingCount } = props;
  const { loading, uninvoicedJobs, skippedCount, overdueInvoices, failed } = data;
  const { seeFinances } = useOfficePermissions();
  const isSquare = !pendingCount && !uninvoicedJobs.length && !skippedCount && !overdueInvoices.length;
  const olderCount = uninvoicedJobs.filter((job) => job.scheduled_date! < date).length;
  const toInvoice = { amount: wholeAmount(sumOfPrices(uninvoicedJobs)) };
  const overdue = {
    amount: wholeAmount(overdueInvoices.reduce((sum, invoice) => sum + amountOf(invoice), 0)),
  };

  return (
    <Section title={t('endOfDay.toSortOut')}>
      {isSquare && loading ? <Loading /> : null}
      {isSquare && !loading && !failed ? <AllSquare /> : null}
      {pendingCount ? (
        <StepRow
          testID="eod-row-pending"
          tone="warning"
          icon="time-outline"
          title={tPlural('endOfDay.notMarkedDone', pendingCount)}
          detail={t('endOfDay.notMarkedDoneSub')}
          action={t('common.review')}
          isOpen={props.isPendingOpen}
          onPress={props.onPending}
        />
      ) : null}
      {props.pendingReview}
      {uninvoicedJobs.length ? (
        <StepRow
          testID="eod-row-unbilled"
          tone="warning"
          icon="document-text-outline"
          title={
            seeFinances
              ? tPlural('endOfDay.toInvoice', uninvoicedJobs.length, toInvoice)
              : t('phase8.toInvoiceCount', { count: uninvoicedJobs.length })
          }
          detail={olderCount ? tPlural('endOfDay.toInvoiceOlder', olderCount) : undefined}
          action={t('endOfDay.reviewSend')}
          onPress={props.onToInvoice}
        />
      ) : null}
      {skippedCount ? (
        <StepRow
          testID="eod-row-skipped"
          tone="warning"
          icon="play-skip-forward-outline"
          title={tPlural('dayClosure.skippedCountLabel', skippedCount)}
          detail={t('dayClosure.rescheduleFromHome')}
          action={t('jobCard.overflow.reschedule')}
          onPress={props.onSkipped}
        />
      ) : null}
      {overdueInvoices.length ? (
        <StepRow
          testID="eod-row-overdue"
          tone="danger"
          icon="alert-circle-outline"
          title={
            seeFinances
              ? tPlural('endOfDay.overdue', overdueInvoices.length, overdue)
              : t('phase8.overdueCount', { count: overdueInvoices.length })
          }
          detail={t('endOfDay.overdueSub')}
          action={t('endOfDay.chase')}
          onPress={props.onOverdue}
        />
      ) : null}
      {failed && !loading ? <RetryRow message={t('calendar.loadDayFailed')} onRetry={data.reload} /> : null}
    </Section>
  );
}

function AllSquare() {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.square}>
      <Icon name="checkmark-done" size={22} color={styles.squareText.color} />
      <Text style={styles.squareText}>{t('dayClosure.allSquare')}</Text>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    square: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      padding: Spacing.md,
      borderRadius: Radius.md,
      backgroundColor: colors.successBg,
    },
    squareText: { flex: 1, ...boldText(16), color: colors.successText },
  });
