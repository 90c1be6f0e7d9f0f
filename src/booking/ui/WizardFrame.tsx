import type { ReactNode } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { InlineError } from '@/app/ui/InlineError';
import { LinkButton } from '@/app/ui/LinkButton';
import { ProgressBar } from '@/app/ui/ProgressBar';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { dismissSavedBookingRecovery } from '../confirm/recovery';
import { shownQuoteStage } from '../derived';
import { canChangeClient, goTo } from '../moves';
import { isOpenedForOtherWork } from '../opening/opening';
import { useWizardState } from '../store';
import type { Wizard } from '../types';
import { progressPercent } from './heading';

/** What stands above every step, below the title. */
export function WizardFrame({ w, children }: { w: Wizard; children: ReactNode }) {
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  const state = useWizardState(w);
  const { client, step, bannerNotice, scheduleUnavailable } = state;
  const { extraForInvoice } = w.props;
  // While another booking has to be finished first, the client and the invoice of the new work are hidden.
  const showsSteps = !shownQuoteStage(w) && !isOpenedForOtherWork(w);
  const unchecked = scheduleUnavailable ? t('quickAdd.scheduleUnavailableWarning') : null;

  return (
    <>
      <ProgressBar percent={progressPercent(w)} />
      {showsSteps && client?.id && step !== 'client' ? (
        <ClientRow name={client.name} onPress={canChangeClient(w) ? () => goTo(w, 'client') : undefined} />
      ) : null}
      {showsSteps && extraForInvoice ? <InvoiceHint number={extraForInvoice.invoice_number} /> : null}
      <InlineError variant="banner" message={bannerNotice || unchecked} />
      {state.recoveryDismissable && state.orderReceipt ? (
        <LinkButton
          testID="dismiss-saved-booking-recovery"
          label={t('quickAdd.recoveryDismiss')}
          disabled={state.saving}
          onPress={() => dismissSavedBookingRecovery(w)}
          style={styles.dismiss}
        />
      ) : null}
      {children}
    </>
  );
}

function ClientRow({ name, onPress }: { name: string; onPress?: () => void }) {
  const styles = useThemedStyles(makeStyles);
  const label = `${t('term.client')}: ${name}`;
  return (
    <Pressable role="button" aria-label={label} disabled={!onPress} onPress={onPress} style={styles.client}>
      <Text numberOfLines={1} style={styles.clientName}>
        {label}
      </Text>
      {onPress ? <Icon name="chevron-back" size={18} color={styles.clientName.color} /> : null}
    </Pressable>
  );
}

function InvoiceHint({ number }: { number: number | null }) {
  const styles = useThemedStyles(makeStyles);
  const invoice = number ? t('quickAdd.addToInvoice', { number }) : t('quickAdd.addToExistingInvoice');
  return (
    <View style={styles.invoice}>
      <Icon name="receipt-outline" size={18} color={styles.invoiceText.color} />
      <Text numberOfLines={2} style={styles.invoiceText}>
        {t('quickAdd.extraInvoiceHint', { invoice })}
      </Text>
    </View>
  );
}

const row = { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm } as const;

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    client: {
      ...row,
      minHeight: 48,
      justifyContent: 'space-between',
      paddingHorizontal: Spacing.md,
      borderBottomWidth: 1,
      borderBottomColor: colors.border,
      backgroundColor: colors.bgCanvas,
    },
    clientName: { flexShrink: 1, ...boldText(16), color: colors.textPrimary },
    invoice: { ...row, paddingHorizontal: Spacing.md, paddingVertical: 10, backgroundColor: colors.infoBg },
    invoiceText: { flex: 1, fontSize: 14, lineHeight: 19, color: colors.primaryDark },
    dismiss: { justifyContent: 'center' },
  });
