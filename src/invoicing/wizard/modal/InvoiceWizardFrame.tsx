import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { CloseButton } from '@/app/ui/CloseButton';
import { Icon } from '@/app/ui/Icon';
import { InlineError } from '@/app/ui/InlineError';
import { ModalHeader } from '@/app/ui/ModalHeader';
import { ProgressBar } from '@/app/ui/ProgressBar';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { heading, isStillEditable } from './heading';
import type { InvoiceWizard } from './useInvoiceWizard';

/** What stands above every step. */
export function InvoiceWizardFrame({ wizard, children }: { wizard: InvoiceWizard; children: ReactNode }) {
  const { state, profile } = wizard;
  const hasProgress = !!profile && state.step !== 'done' && !state.appendAlreadyDone;
  return (
    <>
      <Header wizard={wizard} />
      {hasProgress ? <ProgressBar percent={state.progress * 100} /> : null}
      {isStillEditable(wizard) ? <AppendBanner wizard={wizard} /> : null}
      {children}
    </>
  );
}

function Header({ wizard }: { wizard: InvoiceWizard }) {
  const { state } = wizard;
  const { step } = state;
  const canClose = step !== 'processing' || state.hasFailedSubSteps || state.allSubStepsDone;
  const isFinished = step === 'done' || !!state.appendAlreadyDone;
  const close = isFinished ? state.handleDone : wizard.close;
  // Users who came from the review go back there, although it is the step after the lines.
  const isFromReview = step === 'lineItems' && wizard.isReviewSeen;
  const goBack = isFromReview ? state.goNext : state.goBack;
  return isStillEditable(wizard) && (isFromReview || step === 'delivery') ? (
    <ModalHeader
      {...heading(wizard)}
      backIcon="chevron-back"
      backLabel={t('common.back')}
      isBackDisabled={isFromReview && !state.canProceedFromLineItems}
      onBack={goBack}
      action={<CloseButton label={t('common.close')} onPress={close} />}
    />
  ) : (
    <ModalHeader {...heading(wizard)} onBack={canClose ? close : undefined} />
  );
}

/** Says that the work joins an earlier invoice, or why it can't. */
function AppendBanner({ wizard }: { wizard: InvoiceWizard }) {
  const { appendTarget, appendFallbackReason } = wizard.state;
  const styles = useThemedStyles(makeStyles);
  if (appendFallbackReason) return <InlineError variant="banner" message={appendFallbackReason} />;
  if (!appendTarget) return null;
  const number = appendTarget.invoiceNumber;
  const client = wizard.client?.name || t('invoiceWizard.thisClient');
  return (
    <View style={styles.banner}>
      <Icon name="receipt-outline" size={18} color={styles.bannerText.color} />
      <Text style={styles.bannerText}>
        {number
          ? t('invoiceWizard.appendBannerNumbered', { number, client })
          : t('invoiceWizard.appendBannerGeneric', { client })}
      </Text>
    </View>
  );
}

const row = { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm } as const;

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    banner: { ...row, paddingHorizontal: Spacing.md, paddingVertical: 10, backgroundColor: colors.infoBg },
    bannerText: { ...textStyles(colors).hint, flex: 1, color: colors.primaryDark },
  });
