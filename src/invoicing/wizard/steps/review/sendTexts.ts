import { channelLabel, type ClientChannel, type PhoneAndEmail } from '../../../delivery/clientChannels';
import { t } from '@/i18n/messages';
import type { WizardMode } from '../../entry';

interface Sending {
  choice: ClientChannel;
  isQuote: boolean;
  mode: WizardMode;
  /** With its currency. */
  amount: string;
}

export function sendButtonLabel({ choice, isQuote, mode, amount }: Sending): string {
  if (choice === 'charge') return t('invoiceWizard.chargeCardCta', { amount });
  if (mode === 'resend') {
    return t(isQuote ? 'invoiceWizard.resendQuoteCta' : 'invoiceWizard.resendInvoiceCta', { amount });
  }
  return t(isQuote ? 'invoiceWizard.sendQuoteCta' : 'invoiceWizard.sendInvoiceCta', { amount });
}

export function recipientLine(choice: ClientChannel, { clientPhone, clientEmail }: PhoneAndEmail): string {
  if (choice === 'charge') return t('invoiceWizard.chargeSavedCardLine');
  const channel = choice === 'both' ? t('quickAdd.emailPlusSms') : channelLabel(choice);
  const detail = (choice === 'sms' && clientPhone) || (choice === 'email' && clientEmail);
  return detail
    ? t('invoiceWizard.sendViaDetail', { channel, detail })
    : t('invoiceWizard.sendVia', { channel });
}
