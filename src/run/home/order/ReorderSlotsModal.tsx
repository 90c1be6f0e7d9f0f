import { useEffect, useEffectEvent, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { LinkButton } from '@/app/ui/LinkButton';
import { ModalHeader } from '@/app/ui/ModalHeader';
import { PageSheet } from '@/app/ui/PageSheet';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { logger, VIEW } from '@/core/logging/logger';
import { t, type TextKey } from '@/i18n/messages';
import { canLockJob, minutesToClock } from '@/scheduling/locks/jobLocks';
import { windowStartMinutes } from '@/scheduling/locks/lockedRows';
import { LockTimeSheet } from '@/scheduling/locks/LockTimeSheet';
import { jobLabel } from './optimise';
import {
  isChanged,
  lockChanges,
  shownLockOf,
  newDraft,
  type ReorderJob,
  type Retime,
  withDrop,
  withLock,
} from './reorderDraft';
import { DragList } from './ui/DragList';
import { ReorderRow } from './ui/ReorderRow';

interface Props<Job> {
  visible: boolean;
  /** In run order. Changes after the modal has opened are ignored. */
  jobs: readonly Job[];
  isOffline: boolean;
  onClose: () => void;
  /** Writes the order and the locks, and closes the modal. */
  onConfirm: (rows: Job[], locks: { job: Job; time: string | null }[]) => void;
  canLock?: boolean;
  retime?: Retime<Job>;
}

/** Lets the user drag the run into a new order and lock jobs to a time. It writes nothing. */
export function ReorderSlotsModal<Job extends ReorderJob>(props: Props<Job>) {
  const { visible, jobs, onClose } = props;
  const [seen, setSeen] = useState({ visible, openings: 0 });
  if (seen.visible !== visible) setSeen({ visible, openings: seen.openings + Number(visible) });

  const logOpening = useEffectEvent(() => logger.view(VIEW.reorderRun, { jobCount: jobs.length }));
  useEffect(() => {
    if (!visible) return;
    logOpening();
    return () => logger.viewEnd(VIEW.reorderRun);
  }, [visible]);

  return (
    <PageSheet isFullScreen ownHeader visible={visible} title={t('home.reorderModalTitle')} onClose={onClose}>
      <Editor key={seen.openings} {...props} />
    </PageSheet>
  );
}

function Editor<Job extends ReorderJob>({
  jobs,
  isOffline,
  onClose,
  onConfirm,
  canLock,
  retime,
}: Props<Job>) {
  const styles = useThemedStyles(makeStyles);
  const [draft, setDraft] = useState(() => newDraft(jobs));
  // The job stays set, as the sheet still shows it while it closes.
  const [locking, setLocking] = useState<{ job: Job; isOpen: boolean }>();
  const isMultiCrew = new Set(draft.rows.map((row) => row.assigned_to).filter(Boolean)).size > 1;

  return (
    <>
      <ModalHeader
        title={t('home.reorderModalTitle')}
        backLabel={t('common.cancel')}
        onBack={onClose}
        action={
          <LinkButton
            testID="reorder-save"
            label={t('common.save')}
            disabled={isOffline || !isChanged(draft)}
            onPress={() => onConfirm([...draft.rows], lockChanges(draft))}
            style={styles.save}
          />
        }
      />
      {isOffline ? (
        <View role="alert" style={styles.banner}>
          <Icon name="cloud-offline" size={20} color={styles.warning.color} />
          <Text style={styles.warning}>{t('home.reorderUnavailableOffline')}</Text>
        </View>
      ) : null}
      <Text style={styles.help}>
        {t(isOffline ? 'home.reorderOfflineModeActive' : helpKey(isMultiCrew, canLock))}
      </Text>
      {draft.noticeKey ? (
        <View role="alert" style={styles.banner}>
          <Text testID="reorder-notice" style={styles.warning}>
            {t(draft.noticeKey)}
          </Text>
        </View>
      ) : null}
      <DragList
        rows={draft.rows}
        onDrop={(order) => setDraft(withDrop(draft, order, retime))}
        renderRow={(job, drag) => (
          <ReorderRow
            {...drag}
            job={job}
            lock={shownLockOf(draft, job)}
            showsCrew={isMultiCrew}
            isOffline={isOffline}
            onLock={
              canLock && !isOffline && canLockJob(job) ? () => setLocking({ job, isOpen: true }) : undefined
            }
          />
        )}
      />
      {locking ? (
        <LockTimeSheet
          {...lockQuestion(locking.job, shownLockOf(draft, locking.job))}
          visible={locking.isOpen}
          onSubmit={async (time) => {
            setDraft(withLock(draft, locking.job.id, time, retime));
            return true;
          }}
          onClose={() => setLocking({ ...locking, isOpen: false })}
        />
      ) : null}
    </>
  );
}

function helpKey(isMultiCrew: boolean, canLock?: boolean): TextKey {
  if (canLock) return isMultiCrew ? 'lockJobs.reorderHelpMultiCrew' : 'lockJobs.reorderHelp';
  return isMultiCrew ? 'home.reorderDragMultiCrew' : 'home.reorderDragSingle';
}

const lockQuestion = (job: ReorderJob, lock: string | null) => ({
  jobName: jobLabel(job),
  date: job.scheduled_date ?? '',
  initialTime: lock ?? minutesToClock(windowStartMinutes(job.calculated_window)),
  locked: lock !== null,
  note: job.frequency && !job.seasonal_plan_id ? t('lockJobs.recurringNote') : undefined,
});

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    save: { justifyContent: 'flex-end' },
    help: { ...textStyles(colors).hint, paddingHorizontal: Spacing.md, paddingVertical: 12 },
    banner: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      paddingHorizontal: Spacing.md,
      paddingVertical: 10,
      backgroundColor: colors.warningBg,
    },
    warning: { flex: 1, ...boldText(15), color: colors.warningText },
  });
