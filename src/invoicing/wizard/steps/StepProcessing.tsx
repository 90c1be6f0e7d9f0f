/*
 * Draws a run as a list of stages, each with a mark for its status, its label and, after a
 * failure, its error. It runs nothing itself: the stages and flags come from the caller, and the
 * buttons hand the user's choice back. A failed charge is treated apart from other failures: it
 * gets no retry button, and sending the invoice is offered instead if the caller passes
 * `onSendInstead`.
 */
import { ActivityIndicator, ScrollView, StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import type { WizardSubStep } from '../engine/types';

interface Props {
  subSteps: readonly WizardSubStep[];
  /**
   * Not worked out from `subSteps` here, so the caller must keep the two in agreement. Otherwise
   * the note about failed steps could appear with no failed stage above it.
   */
  hasFailedSubSteps: boolean;
  /**
   * Changes only the heading. The stages, buttons and note don't depend on it.
   */
  allDone: boolean;
  /**
   * Isn't told which stage was pressed, so the caller has to know what to run again.
   */
  onRetry: () => void;
  /** After a failed charge: sends the invoice. */
  onSendInstead?: () => void;
}

/** Shows the stages of saving, charging and sending while they run. */
export function StepProcessing({ subSteps, hasFailedSubSteps, allDone, onRetry, onSendInstead }: Props) {
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  // A failed charge also hides the general note, even if another stage failed too. That other
  // stage still shows its error and its retry button.
  const hasChargeFailed = subSteps.some(({ key, status }) => key === 'charge' && status === 'failed');
  return (
    <ScrollView contentContainerStyle={styles.step}>
      <Text role="heading" style={styles.heading}>
        {t(allDone ? 'invoiceWizard.processingComplete' : 'invoiceWizard.processingInProgress')}
      </Text>
      <View aria-live="polite">
        {subSteps.map((subStep) => (
          <Stage key={subStep.key} subStep={subStep} onRetry={onRetry} />
        ))}
      </View>
      {hasChargeFailed && onSendInstead ? (
        <Button
          label={t('invoiceWizard.sendInvoiceInstead')}
          icon="mail-outline"
          onPress={() => onSendInstead()}
        />
      ) : null}
      {hasFailedSubSteps && !hasChargeFailed ? (
        <View style={styles.note}>
          <Icon name="information-circle-outline" size={20} color={styles.noteText.color} />
          <Text style={styles.noteText}>{t('invoiceWizard.someStepsFailed')}</Text>
        </View>
      ) : null}
    </ScrollView>
  );
}

function Stage({ subStep, onRetry }: { subStep: WizardSubStep; onRetry: () => void }) {
  // `status` doubles as a style name: `styles[status]` gives the label its colour. A new status
  // therefore needs an entry in `makeStyles` as well as a case in `Mark`.
  const { key, label, status, error } = subStep;
  const styles = useThemedStyles(makeStyles);
  // The error also depends on this, so a text left over from an earlier attempt would stay hidden
  // while the stage runs again.
  const hasFailed = status === 'failed';
  return (
    <View>
      <View style={styles.stage}>
        <View style={styles.mark}>
          <Mark status={status} />
        </View>
        <Text style={[styles.label, styles[status]]}>{label}</Text>
        {hasFailed && key !== 'charge' ? (
          <Button variant="quiet" label={t('common.retry')} onPress={onRetry} />
        ) : null}
      </View>
      {hasFailed && error ? <Text style={styles.error}>{error}</Text> : null}
    </View>
  );
}

function Mark({ status }: Pick<WizardSubStep, 'status'>) {
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  switch (status) {
    case 'pending':
      return <View style={styles.dot} />;
    // The spinner is hidden from screen readers, as the label beside it already names the stage.
    case 'active':
      return <ActivityIndicator aria-hidden color={colors.textPrimary} />;
    case 'done':
      return <Icon name="checkmark-circle" size={24} color={colors.success} />;
    case 'failed':
      return <Icon name="close-circle" size={24} color={colors.danger} />;
  }
}

/**
 * Equals the size of the icons in `Mark`. The dot is only 10 wide and is centred in this width, so
 * the labels line up and don't shift when a status changes.
 */
const MARK_WIDTH = 24;
/**
 * Together with `MARK_WIDTH` this gives the error its left margin, 24 + 12 = 36, so that it starts
 * right under the label.
 */
const MARK_GAP = 12;

/**
 * The note's icon reads its colour from `noteText`, so a change to that style's colour affects
 * both.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    step: { flexGrow: 1, justifyContent: 'center', gap: Spacing.lg, padding: Spacing.lg },
    heading: { ...textStyles(colors).heading, textAlign: 'center' },
    stage: {
      minHeight: 44,
      flexDirection: 'row',
      alignItems: 'center',
      gap: MARK_GAP,
      paddingVertical: Spacing.xs,
    },
    mark: { width: MARK_WIDTH, alignItems: 'center' },
    dot: { width: 10, height: 10, borderRadius: 5, backgroundColor: colors.border },
    label: { ...textStyles(colors).body, flex: 1 },
    pending: { color: colors.textSecondary },
    active: { color: colors.textPrimary },
    done: { color: colors.successText },
    failed: { color: colors.danger },
    error: { ...textStyles(colors).hint, marginLeft: MARK_WIDTH + MARK_GAP, marginBottom: Spacing.sm },
    note: {
      flexDirection: 'row',
      gap: Spacing.sm,
      padding: 12,
      borderRadius: Radius.md,
      backgroundColor: colors.bgTertiary,
    },
    noteText: { ...textStyles(colors).hint, flex: 1 },
  });
