/*
 * Shows one view in a sheet for each phase of a reconciliation, from the upload through the review
 * to the summary. The state and the calls live in the flow from useReconcileFlow: a view calls the
 * flow's methods, the flow changes its phase, and the switch in PhaseView picks the next view.
 * Opening or closing the sheet resets the flow, so each visit starts afresh. The sheet is locked
 * while payments are being sent, because a reset in the middle would lose track of them.
 */
import { useEffect } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { PageSheet } from '@/app/ui/PageSheet';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing, useTheme } from '@/app/ui/theme';
import { amountWithCents } from '@/core/money';
import { useLanguage } from '@/i18n/language';
import { t, tPlural } from '@/i18n/messages';
import { DirectionView } from './ui/DirectionView';
import { Message } from './ui/Message';
import { ReviewView } from './ui/ReviewView';
import { UploadView } from './ui/UploadView';
import { type ReconcileFlow, useReconcileFlow } from './useReconcileFlow';

interface Props {
  visible: boolean;
  /** Only CSV statements are offered. The payments tab sets this for businesses that take no card payments. */
  csvOnly?: boolean;
  onClose: () => void;
  /** Called after all chosen payments were sent, even if some failed. */
  onCompleted?: () => void;
}

/** Matches a bank statement or a payer's remittance advice to what clients owe. */
export function ReconcileModal({ visible, csvOnly = false, onClose, onCompleted }: Props) {
  useLanguage();
  // Held outside the sheet's content, so the flow belongs to the modal and not to the view that
  // happens to be shown.
  const flow = useReconcileFlow(onCompleted, csvOnly);
  // Taken out of the flow so that the effect depends on this function alone. It must stay the same
  // function between renders, or the effect would reset the flow after renders in which nothing
  // was opened or closed.
  const { reset } = flow;
  // Runs on mount and on each change of visible, so closing also abandons a reading that is under
  // way. React would take a returned function as the effect's cleanup, so reset shouldn't return
  // one by accident.
  useEffect(reset, [visible, reset]);
  return (
    <PageSheet
      visible={visible}
      title={t('invoices.reconcile')}
      isLocked={flow.phase === 'confirming'}
      onClose={onClose}
    >
      <PhaseView flow={flow} csvOnly={csvOnly} onClose={onClose} />
    </PageSheet>
  );
}

interface PhaseProps {
  flow: ReconcileFlow;
  csvOnly: boolean;
  onClose: () => void;
}

/**
 * There is no default case: a new phase needs its own case here, or the sheet stays empty.
 */
function PhaseView({ flow, csvOnly, onClose }: PhaseProps) {
  const colors = useTheme();
  switch (flow.phase) {
    case 'idle':
      return <UploadView flow={flow} csvOnly={csvOnly} />;
    case 'processing':
      return (
        <Message
          title={t('invoices.reconcileMatchingTitle')}
          text={t(flow.readingFile ? 'invoices.reconcileReadingFileBody' : 'invoices.reconcileMatchingBody')}
        />
      );
    // Two ways on: pick another file, or let resume go on with the one that was declined. The
    // promises are discarded with void, so the flow has to turn its own failures into a phase.
    case 'declined':
      return (
        <Message
          icon={{ name: 'document-text-outline', color: colors.textSecondary }}
          title={t('invoices.reconcileNotRead')}
          text={t('invoices.reconcileNeedsAi')}
        >
          <Button
            label={t('invoices.reconcileTryAnotherFile')}
            onPress={() => void flow.pickAndUpload()}
            style={styles.wide}
          />
          <Button
            variant="quiet"
            label={t('invoices.reconcileReadAfterAll')}
            onPress={() => void flow.resume()}
            style={styles.wide}
          />
        </Message>
      );
    case 'direction':
      return <DirectionView flow={flow} />;
    case 'review':
      return <ReviewView flow={flow} />;
    case 'error':
      return (
        <Message
          icon={{ name: 'alert-circle', color: colors.danger }}
          title={t('invoices.reconcileErrorTitle')}
          text={flow.errorMsg}
        >
          <Button
            label={t('invoices.reconcileTryAnotherFile')}
            onPress={() => void flow.pickAndUpload()}
            style={styles.wide}
          />
        </Message>
      );
    // The only phase that locks the sheet. The progress is copied into the text's placeholders and
    // moves on after each payment, whether it was recorded or failed.
    case 'confirming':
      return (
        <Message
          title={t('invoices.reconcileMarkingPaidProgress', { ...flow.progress })}
          text={t('invoices.reconcileKeepOpen')}
        />
      );
    case 'done':
      return <SummaryView summary={flow.summary} onClose={onClose} />;
  }
}

/**
 * Failures change the icon to a warning, but warnings alone keep the checkmark, because those
 * payments are recorded. With one payment settled elsewhere and two failed, the title says 1
 * invoice marked paid and the failed list counts 2.
 */
function SummaryView({ summary, onClose }: Pick<ReconcileFlow, 'summary'> & Pick<PhaseProps, 'onClose'>) {
  const { paidCount, totalAmount, failures, warnings } = summary;
  const texts = useTextStyles();
  const colors = useTheme();
  return (
    <Message
      icon={
        failures.length
          ? { name: 'alert-circle', color: colors.warning }
          : { name: 'checkmark-circle', color: colors.successText }
      }
      title={tPlural('invoices.reconcileInvoicesMarkedPaid', paidCount)}
    >
      <Text style={[texts.heading, styles.total]}>
        {t('invoices.reconcileTotalReconciled', { amount: amountWithCents(totalAmount) })}
      </Text>
      <Lines
        title={t('invoices.reconcileFailedList', { count: failures.length })}
        lines={failures}
        color={colors.danger}
      />
      <Lines
        title={tPlural('invoices.reconcileNeedsAttention', warnings.length)}
        lines={warnings}
        color={colors.warningText}
      />
      <Button label={t('invoices.reconcileDoneButton')} onPress={onClose} style={styles.wide} />
    </Message>
  );
}

function Lines({ title, lines, color }: { title: string; lines: string[]; color: string }) {
  const texts = useTextStyles();
  // The caller builds the title even for a count of 0, so an empty list has to hide it here.
  if (!lines.length) return null;
  return (
    <View style={styles.wide}>
      <Text style={[texts.label, { color }]}>{title}</Text>
      {lines.map((line, index) => (
        <Text key={index} style={[texts.body, { color }]}>
          {line}
        </Text>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  wide: { alignSelf: 'stretch', gap: Spacing.xs },
  total: { fontSize: 28, textAlign: 'center' },
});
