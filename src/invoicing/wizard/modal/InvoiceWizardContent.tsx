import { StyleSheet } from 'react-native';
import { Button } from '@/app/ui/Button';
import { KeyboardSafeScrollView } from '@/app/ui/KeyboardSafeScrollView';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { Spacing } from '@/app/ui/theme';
import { StepMessage } from '@/app/ui/StepMessage';
import { t } from '@/i18n/messages';
import { CurrentStep } from './CurrentStep';
import type { InvoiceWizard } from './useInvoiceWizard';

/** The current step, or what must come before it. */
export function InvoiceWizardContent({ wizard }: { wizard: InvoiceWizard }) {
  const { state, profile, setupPanel, isQuote } = wizard;
  if (!profile) {
    if (!setupPanel) return <Loading />;
    return <KeyboardSafeScrollView contentContainerStyle={styles.setup}>{setupPanel}</KeyboardSafeScrollView>;
  }

  if (state.loadError) {
    return (
      <LoadFailed
        title={t(isQuote ? 'invoiceWizard.loadErrorTitleQuote' : 'invoiceWizard.loadErrorTitleInvoice')}
        message={t('invoiceWizard.loadErrorBody')}
        onRetry={state.retryLoad}
      />
    );
  }

  if (state.appendAlreadyDone) {
    const number = state.appendAlreadyDone.invoiceNumber;
    const title = number
      ? t('invoiceWizard.alreadyOnInvoiceNumbered', { number })
      : t('invoiceWizard.alreadyOnInvoiceGeneric');
    return (
      <StepMessage kind="done" title={title} text={t('invoiceWizard.alreadyAddedBody')}>
        <Button label={t('common.done').toUpperCase()} onPress={state.handleDone} />
      </StepMessage>
    );
  }

  if (!state.dataReady) return <StepMessage kind="working" text={t('invoiceWizard.loadingDetails')} />;
  return <CurrentStep wizard={wizard} profile={profile} />;
}

const styles = StyleSheet.create({ setup: { padding: Spacing.md, paddingBottom: Spacing.xl } });
