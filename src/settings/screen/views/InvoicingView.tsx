import { useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { EmailSenderRow } from '@/messaging/settings/EmailSenderRow';
import { InvoiceDeliveryRow } from '../../rows/InvoiceDeliveryRow';
import { QuoteTermsSettings } from '../../rows/QuoteTermsSettings';
import { QuoteValiditySettings } from '../../rows/QuoteValiditySettings';
import { saveInvoiceDelivery, saveQuoteTerms, saveQuoteValidDays } from '../../rows/saveDefaults';
import { NotificationsSection } from '../../sections';
import { rowStyles } from '@/app/ui/SettingRow';
import { SettingsGroup } from '@/app/ui/SettingsGroup';
import { areRemindersBlocked, canSetHowToPay } from '../summaries';
import { useSettingsStore } from '../useSettingsStore';
import type { ViewProps } from '../views';

/** How invoices and quotes go out, and when clients are reminded to pay. */
export function InvoicingView({ onShow }: ViewProps) {
  const rows = useThemedStyles(rowStyles);
  const { store, settings } = useSettingsStore();
  const { invoiceDelivery, quoteValidDays, quoteTerms } = settings;
  return (
    <>
      <SettingsGroup>
        {invoiceDelivery === undefined ? null : (
          <InvoiceDeliveryRow value={invoiceDelivery} onSave={saveInvoiceDelivery} />
        )}
      </SettingsGroup>
      <EmailSenderRow rowStyle={[rows.row, rows.cardRow]} textStyle={rows.title} />
      <SettingsGroup padded>
        {quoteValidDays === undefined ? null : (
          <QuoteValiditySettings value={quoteValidDays} onSave={saveQuoteValidDays} />
        )}
      </SettingsGroup>
      <SettingsGroup padded>
        {quoteTerms ? (
          <QuoteTermsSettings
            defaultText={quoteTerms.text}
            requireSignature={quoteTerms.requireSignature}
            onSave={saveQuoteTerms}
          />
        ) : null}
      </SettingsGroup>
      <SettingsGroup padded title={t('settings.notifPaymentRemindersTitle')}>
        <NotificationsSection
          part="reminders"
          profile={settings.profile}
          setProfile={store.editProfile}
          remindersBlocked={areRemindersBlocked(settings)}
          onAddHowToPay={() => onShow(canSetHowToPay(settings) ? 'paid' : 'banktax')}
        />
      </SettingsGroup>
    </>
  );
}
