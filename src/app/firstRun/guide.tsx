import { useCallback, useEffect, useRef, useState, type ReactNode } from 'react';
import { ScrollView, StyleSheet, Text } from 'react-native';
import { Button } from '@/app/ui/Button';
import { LinkButton } from '@/app/ui/LinkButton';
import { Spacing, useTheme } from '@/app/ui/theme';
import { logger } from '@/core/logging/logger';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { watchKeyboard } from '@/platform/keyboard';
import { storage } from '@/platform/storage';
import {
  type FirstJobProgress,
  firstRunKey,
  GUIDE_KEY_PART,
  parseFirstJobProgress,
  saveFirstJobProgress,
} from './firstRun';
import { FirstRunCard } from './FirstRunCard';

interface Guide {
  userId?: string | null;
  progress: FirstJobProgress;
}

/**
 * Leads an owner through their first job. `start` begins it again if true, and ends it if false. Without `start`, the
 * guide goes on where it was left.
 */
export function useFirstJobGuide(userId: string | null | undefined, start?: boolean) {
  const [guide, setGuide] = useState<Guide>({ progress: { stage: 'off' } });
  const loadedFor = useRef<string | null>(undefined);
  // Counts how often the progress was loaded or changed. If the number has gone up when a load ends, its result is out
  // of date, and is dropped.
  const steps = useRef(0);

  const show = useCallback(
    (progress: FirstJobProgress) => {
      loadedFor.current = userId;
      setGuide({ userId, progress });
    },
    [userId],
  );

  useEffect(() => {
    if (!userId || (start === undefined && loadedFor.current === userId)) return;
    const step = ++steps.current;
    // Don't drop the result in a clean-up of this effect: the home screen may clear `start` before `begin` has ended.
    void begin(userId, start).then((progress) => step === steps.current && show(progress));
  }, [userId, start, show]);

  function go(progress: FirstJobProgress): void {
    steps.current += 1;
    show(progress);
    if (userId) saveFirstJobProgress(userId, progress).catch(() => {});
  }

  const { progress } = guide;
  const ready = !!userId && guide.userId === userId;
  return {
    ready,
    progress,
    active: ready && progress.stage !== 'off',
    guiding: ready && (progress.stage === 'client' || progress.stage === 'job'),
    skip: () => {
      logger.logEvent('first_job_guide_dismissed', { stage: progress.stage });
      go({ stage: 'off' });
    },
    clientAdded: (clientId: string) => go({ stage: 'job', clientId }),
    booked(date: string, jobId?: string) {
      logger.logEvent('first_job_guide_booked');
      go({ stage: 'booked', date, ...(jobId && { jobId }) });
    },
    jobCompleted: () => go({ ...progress, stage: 'review' }),
    invoiceReviewed: () => go({ ...progress, stage: 'send' }),
    invoiceSent() {
      logger.logEvent('first_job_guide_completed');
      go({ ...progress, stage: 'reminder' });
    },
    /** The job was paid without an invoice, so there is nothing left to do. */
    jobPaid: () => go({ stage: 'off' }),
  };
}

async function begin(userId: string, start?: boolean): Promise<FirstJobProgress> {
  if (start === undefined) {
    return parseFirstJobProgress(await storage.get(firstRunKey(userId, GUIDE_KEY_PART)).catch(() => null));
  }
  if (start) logger.logEvent('first_job_guide_started');
  const progress: FirstJobProgress = { stage: start ? 'client' : 'off' };
  saveFirstJobProgress(userId, progress).catch(() => {});
  return progress;
}

interface CardProps {
  title: string;
  body: string;
  onSkip: () => void;
  skipLabel?: string;
  action?: () => void;
  actionLabel?: string;
  /** The guide has ended, so there is nothing to skip. */
  complete?: boolean;
  footer?: ReactNode;
  secondary?: { label: string; onPress: () => void; testID?: string };
  testID?: string;
}

export function FirstJobGuideCard(props: CardProps) {
  const { title, body, onSkip, skipLabel, action, actionLabel, complete, footer, secondary, testID } = props;
  useLanguage();
  const { textPrimary } = useTheme();
  const skip = (
    <LinkButton
      label={skipLabel ?? t(complete ? 'firstRun.doneGuide' : 'firstRun.skipGuide')}
      onPress={onSkip}
    />
  );
  return (
    <FirstRunCard title={title} aside={skip} testID={testID}>
      <Text style={[styles.body, { color: textPrimary }]}>{body}</Text>
      {footer}
      {action ? <Button label={actionLabel ?? ''} onPress={action} /> : null}
      {secondary ? <LinkButton {...secondary} /> : null}
    </FirstRunCard>
  );
}

/**
 * Stands above a form, but not while the keyboard is open: small phones have no room for both it and the field in use.
 */
export function FormGuideCard(props: CardProps) {
  const [isTyping, setIsTyping] = useState(false);
  useEffect(() => watchKeyboard(({ phase }) => phase !== 'moved' && setIsTyping(phase === 'shown')), []);
  if (isTyping) return null;
  return (
    <ScrollView style={styles.aboveForm} contentContainerStyle={styles.aboveFormContent}>
      <FirstJobGuideCard {...props} />
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  body: { fontSize: 16, lineHeight: 22 },
  // In large text on a small phone, the whole card would push the form's buttons off the screen.
  aboveForm: { flexGrow: 0, maxHeight: '30%' },
  aboveFormContent: { paddingHorizontal: Spacing.md, paddingTop: Spacing.md },
});
