import { StyleSheet, Text, View } from 'react-native';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { useOfficePermissions } from '@/core/permissions';
import { shortDay } from '@/i18n/dates';
import { t } from '@/i18n/messages';
import { WorkCard } from '@/run/cards/WorkCard';
import { fromHomeJob, type WorkRunJob, type WorkItem } from '@/run/cards/workItem';

interface Props<Job> {
  jobs: readonly Job[];
  tzid?: string | null;
  onMarkDone: (job: Job) => void;
  onOpen: (job: Job) => void;
}

/** Visits of past days that nobody has marked done, the oldest first. */
export function PendingVisits<Job extends WorkRunJob>({ jobs, tzid, onMarkDone, onOpen }: Props<Job>) {
  const texts = useTextStyles();
  const { seeFinances } = useOfficePermissions();

  function modelOf(job: Job): WorkItem {
    const model = fromHomeJob(job, !seeFinances, 0, tzid);
    const primary = { primary: 'done', primaryLabel: t('jobCard.markDone'), primaryTone: 'green' } as const;
    const whenText = shortDay(dayOf(job));
    return { ...model, whenText, status: { ...model.status, ...primary } };
  }

  return (
    <View testID="eod-pending-review" style={styles.list}>
      <Text style={texts.hint}>{t('endOfDay.pendingReviewHint')}</Text>
      {[...jobs]
        .sort((a, b) => (dayOf(a) < dayOf(b) ? -1 : 1))
        .map((job) => (
          <WorkCard
            key={job.id}
            isSpokenInFull
            size="compact"
            model={modelOf(job)}
            onPrimary={() => onMarkDone(job)}
            onPress={() => onOpen(job)}
          />
        ))}
    </View>
  );
}

const dayOf = (job: WorkRunJob): string => job.scheduled_date ?? '';

const styles = StyleSheet.create({ list: { gap: Spacing.sm } });
