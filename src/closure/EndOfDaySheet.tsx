import { StyleSheet, Text, View } from 'react-native';
import { getBusinessToday } from '@/core/businessDay';
import { Section } from '@/app/ui/Section';
import { Sheet } from '@/app/ui/Sheet';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { wholeAmount } from '@/core/money';
import { useOfficePermissions } from '@/core/permissions';
import { shortDay, weekdayAndDate } from '@/i18n/dates';
import { getDateLocale } from '@/i18n/locale';
import { t, tPlural } from '@/i18n/messages';
import { WorkCard } from '@/run/cards/WorkCard';
import { fromHomeJob, type RunJob } from '@/run/cards/workItem';

interface Props<Job> {
  visible: boolean;
  todayData: { earned: number; completedCount: number; totalCount: number };
  viewingDate: string;
  pastPendingJobs: readonly Job[];
  tzid: string;
  onOpenPendingJob: (job: Job) => void;
  onClose: () => void;
}

/** The day's figures, and the visits that were left over. Invoices and the next run aren't looked at yet. */
export function EndOfDaySheet<Job extends RunJob>(props: Props<Job>) {
  const { visible, todayData, viewingDate, pastPendingJobs, tzid, onOpenPendingJob, onClose } = props;
  const styles = useThemedStyles(makeStyles);
  const { seeFinances } = useOfficePermissions();
  const locale = getDateLocale();
  const leftOver = [...pastPendingJobs].sort((a, b) => dayOf(a).localeCompare(dayOf(b)));

  function choose(job: Job): void {
    onClose();
    onOpenPendingJob(job);
  }

  return (
    <Sheet closeButton title={t('dayClosure.endOfDay')} visible={visible} onClose={onClose}>
      <Text style={styles.note}>
        {viewingDate === getBusinessToday()
          ? t('dayClosure.todayLabel')
          : weekdayAndDate(viewingDate, locale)}
      </Text>
      <View style={styles.score}>
        {seeFinances ? (
          <Figure label={t('dayClosure.earnedLabel')} text={wholeAmount(todayData.earned)} />
        ) : null}
        <Figure
          label={t('dayClosure.completedLabel')}
          text={`${todayData.completedCount}/${todayData.totalCount}`}
        />
      </View>
      {leftOver.length ? (
        <Section title={tPlural('endOfDay.notMarkedDone', leftOver.length)}>
          <Text style={styles.note}>{t('endOfDay.pendingReviewHint')}</Text>
          {leftOver.map((job) => (
            <WorkCard
              key={job.id}
              size="compact"
              model={{
                ...fromHomeJob(job, !seeFinances, 0, tzid),
                whenText: shortDay(dayOf(job), locale),
              }}
              onPress={() => choose(job)}
            />
          ))}
        </Section>
      ) : null}
    </Sheet>
  );
}

const dayOf = (job: RunJob): string => job.scheduled_date ?? '';

function Figure({ label, text }: { label: string; text: string }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View accessible style={styles.figure}>
      <Text style={styles.note}>{label}</Text>
      <Text style={styles.amount}>{text}</Text>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    note: { fontSize: 14, lineHeight: 20, color: colors.textSecondary },
    score: {
      flexDirection: 'row',
      marginVertical: Spacing.md,
      padding: Spacing.md,
      borderRadius: Radius.lg,
      backgroundColor: colors.bgTertiary,
    },
    figure: { flex: 1, alignItems: 'center' },
    amount: { ...boldText(32), color: colors.textPrimary },
  });
