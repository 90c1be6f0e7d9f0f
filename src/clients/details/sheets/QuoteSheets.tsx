import { ActionSheet, type ActionSheetItem } from '@/app/ui/ActionSheet';
import type { IconName } from '@/app/ui/Icon';
import { useTheme } from '@/app/ui/theme';
import { t, type TextKey } from '@/i18n/messages';
import { canBookQuote, canEditQuote, canRevertQuote } from '@/invoicing/quoteRules';
import { InvoiceWizardModal } from '@/invoicing/wizard/InvoiceWizardModal';
import type { ClientQuote } from '../data/types';
import { bookingOf } from '../tabs/cards';
import type { ClientPage } from '../useClientPage';

/** A quote's actions, and the wizard that edits it. */
export function QuoteSheets({ page }: { page: ClientPage }) {
  const { actions } = page;
  const { selectedQuote: quote } = actions;
  const { dangerText } = useTheme();

  /** Reloads even if nothing was sent: the wizard may have saved the quote before it stopped. */
  function stopEditing(): void {
    actions.setEditingQuote(null);
    void page.details.refetch();
  }

  return (
    <>
      <ActionSheet
        visible={actions.quoteOverflowVisible}
        title={t('client.quoteNumber', { number: quote?.invoice_number ?? '' })}
        items={quote ? entriesFor(quote, page, dangerText) : []}
        onClose={() => actions.setQuoteOverflowVisible(false)}
      />
      <InvoiceWizardModal
        isQuote
        mode="send"
        visible={!!actions.editingQuoteJob}
        job={actions.editingQuoteJob}
        onInvoiceSent={stopEditing}
        onNavigateToClient={() => actions.setEditClientVisible(true)}
        onClose={stopEditing}
      />
    </>
  );
}

function entriesFor(
  quote: ClientQuote,
  { actions, bookings }: ClientPage,
  dangerText: string,
): ActionSheetItem[] {
  const isBooked = !!bookingOf(quote, bookings);
  const entries: ActionSheetItem[] = [];
  const add = (key: TextKey, icon: IconName, onPress: () => unknown, color?: string) =>
    entries.push({ label: t(key), icon, onPress, color });

  add('quotes.viewQuote', 'eye-outline', actions.handleQuoteView);
  if (canEditQuote(quote)) add('quotes.editQuote', 'create-outline', actions.handleQuoteEdit);
  if (!isBooked) {
    if (canRevertQuote(quote)) add('quotes.unapprove', 'arrow-undo-outline', actions.handleQuoteRevert);
    const key = canBookQuote(quote) ? 'quotes.scheduleJob' : 'quotes.scheduleJobCopyLines';
    add(key, 'calendar-outline', actions.handleQuoteSchedule);
  }
  if (actions.selectedQuoteExpired)
    add('quoteExpiry.resendNewDate', 'paper-plane-outline', actions.handleQuoteResendNewDate);
  else add('common.resend', 'paper-plane-outline', actions.handleQuoteResend);
  add('quotes.deleteQuote', 'trash-outline', actions.handleQuoteDelete, dangerText);
  return entries;
}
