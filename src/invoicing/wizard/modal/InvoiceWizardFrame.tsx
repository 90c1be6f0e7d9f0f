import { type ReactNode, useContext } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { CloseButton } from '@/app/ui/CloseButton';
import { Icon } from '@/app/ui/Icon';
import { IconButton } from '@/app/ui/IconButton';
import { InlineError } from '@/app/ui/InlineError';
import { KeyboardSafeView } from '@/app/ui/KeyboardSafeView';
import { ProgressBar } from '@/app/ui/ProgressBar';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { heading, isEditing } from './heading';
import type { InvoiceWizard } from './useInvoiceWizard';

/** What stands above every step. */
export function InvoiceWizardFrame({ wizard, children }: { wizard: InvoiceWizard; children: ReactNode }) {
  const { state, profile } = wizard;
  const styles = useThemedStyles(makeStyles);
  const hasProgress = !!profile && state.step !== 'done' && !state.appendAlreadyDone;
  return (
    <KeyboardSafeView style={styles.screen}>
      <Header wizard={wizard} />
      {hasProgress ? <ProgressBar percent={state.progress * 100} /> : null}
      {isEditing(wizard) ? <AppendBanner wizard={wizard} /> : null}
      {children}
    </KeyboardSafeView>
  );
}

function Header({ wizard }: { wizard: InvoiceWizard }) {
  const { state } = wizard;
  const { step } = state;
  const styles = useThemedStyles(makeStyles);
  const topInset = useContext(SafeAreaInsetsContext)?.top ?? 0;
  const { title, subtitle } = heading(wizard);

  const nothing = <View style={styles.corner} />;
  const canClose = step !== 'processing' || state.hasFailedSubSteps || state.allSubStepsDone;
  const isFinished = step === 'done' || !!state.appendAlreadyDone;
  const close = canClose ? (
    <CloseButton label={t('common.close')} onPress={isFinished ? state.handleDone : wizard.close} />
  ) : (
    nothing
  );
  // Whoever came to the lines from the review sees that as the way back, though it is the next step.
  const isFromReview = step === 'lineItems' && wizard.isReviewSeen;
  const back = isEditing(wizard) && (isFromReview || step === 'delivery') && (
    <IconButton
      icon="chevron-back"
      size={26}
      label={t('common.back')}
      disabled={isFromReview && !state.canProceedFromLineItems}
      onPress={isFromReview ? state.goNext : state.goBack}
    />
  );

  return (
    <View style={[styles.header, { paddingTop: topInset + 12 }]}>
      {back || close}
      <View style={styles.titles}>
        {title ? (
          <Text role="heading" numberOfLines={1} style={styles.title}>
            {title}
          </Text>
        ) : null}
        {subtitle ? (
          <Text numberOfLines={1} style={styles.subtitle}>
            {subtitle}
          </Text>
        ) : null}
      </View>
      {back ? close : nothing}
    </View>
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
    screen: { backgroundColor: colors.bgCard },
    header: { ...row, paddingHorizontal: Spacing.xs, paddingBottom: Spacing.xs },
    corner: { width: 48, height: 48 },
    titles: { flex: 1 },
    title: { ...textStyles(colors).heading, textAlign: 'center' },
    subtitle: { ...textStyles(colors).hint, textAlign: 'center' },
    banner: { ...row, paddingHorizontal: Spacing.md, paddingVertical: 10, backgroundColor: colors.infoBg },
    bannerText: { ...textStyles(colors).hint, flex: 1, color: colors.primaryDark },
  });
