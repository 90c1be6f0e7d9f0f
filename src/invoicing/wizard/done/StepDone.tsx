/*
 * Puts together the wizard's closing screen from the outcome of the send or charge. A few flags
 * worked out from the props decide which cards appear, and the cards do their own loading. The
 * answer to the completion question is the state that links them: until it is given, the
 * next-visit card is held back. All failures, from the links, the reminders or the completion, end
 * up in one banner at the top.
 */
import { useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Icon } from '@/app/ui/Icon';
import { InlineError } from '@/app/ui/InlineError';
import { LinkButton } from '@/app/ui/LinkButton';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { useBusy } from '@/app/ui/useOneAtATime';
import { getBusinessToday } from '@/core/businessDay';
import { humanizeDbError } from '@/core/dbErrors';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { FooterBar } from '@/app/ui/FooterBar';
import { isAhead } from '@/jobs/ahead';
import type { VisitRow } from '@/jobs/visits';
import type { BilledJob, ChargeOutcome } from '../../types';
import { DocumentLinks } from './DocumentLinks';
import { completeChargedJob } from './doneData';
import { NextVisitPrompt } from './NextVisitPrompt';
import { inPrompt, Prompt } from './Prompt';
import { ReminderNotice } from './ReminderNotice';

export interface StepDoneProps {
  message: string;
  chargeResult?: ChargeOutcome | null;
  /**
   * Without its client there is no next-visit card, and without a job there is nothing to complete
   * either.
   */
  activeJob?: (BilledJob & Pick<VisitRow, 'status' | 'frequency' | 'service_type' | 'property_id'>) | null;
  /** The service whose next visit is looked for. */
  serviceHint?: string | null;
  viewUrl?: string | null;
  pdfUrl?: string | null;
  /** The document was saved, and not sent. */
  isDraft: boolean;
  isQuote: boolean;
  /**
   * Needed for the reminder notice, which is left out without it.
   */
  invoiceId?: string | null;
  onDone: () => void;
  /** The screen that opened the wizard reloads its lists. */
  onInvoiceSent?: () => void;
  /**
   * If this is missing, booking again is not offered.
   */
  onRebook?: () => void;
  /**
   * If this is missing, the next visit is still shown, but its reschedule button is disabled.
   */
  onReschedule?: (jobId: string) => void;
  /**
   * The link to the invoices is shown only if this is given and the document is not a quote.
   */
  onGoToInvoices?: () => void;
  onRemindersSettings: () => void;
}

/** The wizard's last step: the outcome, the document's links, and what may follow. */
export function StepDone(props: StepDoneProps) {
  const { message, activeJob: job, isDraft, isQuote, invoiceId, onGoToInvoices } = props;
  useLanguage();
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  const [error, setError] = useState('');
  // Undefined until the question is answered. Either answer removes the question and releases the
  // next-visit card, but only "completed" follows a write and shows the badge. "notYet" leaves the
  // job as it is.
  const [answer, setAnswer] = useState<'completed' | 'notYet'>();
  const [isCompleting, whileCompleting] = useBusy();

  const paymentStatus = props.chargeResult?.paymentStatus;
  // A payment that is still processing counts as charged: the step may ask about the visit, and
  // doesn't announce reminders.
  const isCharged = paymentStatus === 'succeeded' || paymentStatus === 'processing';
  // The reminder notice and the next-visit card both need an issued invoice, so drafts and quotes
  // get neither.
  const isIssued = !isDraft && !isQuote;
  // A standalone job may be pending, but has no visit to complete.
  const isOpenVisit = job?.status === 'pending' && !job._isStandaloneInvoice;
  // Asks only about a charged, pending visit whose day has come. One from two days ago is asked
  // about, while one charged today for tomorrow is still to be done.
  const asksCompletion = isCharged && isOpenVisit && !isAhead(job, getBusinessToday()) && !answer;

  // Runs inside whileCompleting, which drives the busy state of the "yes" button and disables "not
  // yet" meanwhile.
  async function handleCompleteJob(): Promise<void> {
    if (!job) return;
    try {
      await completeChargedJob(job);
    } catch (failure) {
      // Returns before the answer is set, so the question stays and can be tried again. This also
      // covers a job that no longer exists, for which completeChargedJob throws because no row was
      // updated.
      return setError(humanizeDbError(failure, t('invoiceWizard.couldNotCompleteJob')));
    }
    setAnswer('completed');
    // Called only after the job was written, so that the lists reload with its new status.
    props.onInvoiceSent?.();
  }

  // The reminder notice and the completion question can't appear together, since one needs an
  // uncharged invoice and the other a charge. The next-visit card is mounted even while it is held
  // back, which lets its lookup start early.
  return (
    <>
      <InlineError variant="banner" message={error} />
      <ScrollView contentContainerStyle={styles.page}>
        <View style={styles.outcome}>
          <Icon name="checkmark-circle" size={72} color={colors.success} />
          <Text role="heading" aria-live="polite" style={styles.message}>
            {message}
          </Text>
          {!isQuote && onGoToInvoices ? (
            <LinkButton
              icon="chevron-forward"
              label={t('invoiceWizard.savedToInvoices')}
              onPress={onGoToInvoices}
              style={styles.iconLast}
            />
          ) : null}
        </View>
        {isIssued && !isCharged && invoiceId ? (
          <ReminderNotice invoiceId={invoiceId} onSettings={props.onRemindersSettings} onError={setError} />
        ) : null}
        {asksCompletion ? (
          <Prompt title={t('invoiceWizard.markJobCompleteQuestion')}>
            <Button
              variant="quiet"
              label={t('invoiceWizard.notYet')}
              disabled={isCompleting}
              onPress={() => setAnswer('notYet')}
              style={inPrompt}
            />
            <Button
              label={t('invoiceWizard.yesComplete')}
              busy={isCompleting}
              onPress={() => whileCompleting(handleCompleteJob)}
              style={inPrompt}
            />
          </Prompt>
        ) : null}
        {answer === 'completed' ? (
          <View style={styles.badge}>
            <Icon name="checkmark" size={20} color={styles.badgeText.color} />
            <Text style={styles.badgeText}>{t('invoiceWizard.jobMarkedComplete')}</Text>
          </View>
        ) : null}
        {isIssued && job?.clients ? (
          <NextVisitPrompt
            jobId={job.id}
            propertyId={job.property_id}
            frequency={job.frequency}
            client={job.clients}
            service={props.serviceHint || job.service_type}
            isCharge={isCharged}
            isHeldBack={asksCompletion}
            onRebook={props.onRebook}
            onReschedule={props.onReschedule}
          />
        ) : null}
        <DocumentLinks
          noun={t(isQuote ? 'term.quote' : 'term.invoice')}
          viewUrl={props.viewUrl}
          pdfUrl={props.pdfUrl}
          isDraft={isDraft}
          onError={setError}
        />
      </ScrollView>
      <FooterBar>
        <Button label={t('common.done')} onPress={() => props.onDone()} />
      </FooterBar>
    </>
  );
}

/**
 * The page grows to the full height to centre short content, and scrolls when there is more. In
 * badgeText the colour must follow the spread, or the label's own colour would win; the tick in
 * the badge reads the same value.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    page: { flexGrow: 1, justifyContent: 'center', gap: Spacing.md, padding: Spacing.md },
    outcome: { alignItems: 'center', gap: Spacing.xs },
    message: { ...textStyles(colors).heading, textAlign: 'center' },
    iconLast: { flexDirection: 'row-reverse' },
    badge: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: Spacing.xs },
    badgeText: { ...textStyles(colors).label, color: colors.successText },
  });
