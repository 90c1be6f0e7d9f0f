import { t, type TextKey } from '@/i18n/messages';
import type { SendChannel } from '../sendChannels';
import type { DeliveryMode } from '../types';

/** The ways that reach the client: a channel, or a charge of their saved payment method. */
export type ClientChannel = SendChannel | 'charge';

export type QuoteDeliveryMethod = Exclude<DeliveryMode, 'charge' | 'share'>;

export interface PhoneAndEmail {
  clientPhone?: string | null;
  clientEmail?: string | null;
}

const LABELS: Partial<Record<DeliveryMode, TextKey>> = {
  sms: 'quickAdd.sms',
  email: 'quickAdd.email',
  both: 'quickAdd.both',
  share: 'invoiceWizard.channelShare',
  charge: 'invoiceWizard.deliveryChargeAutopayTitle',
};

/** Empty for a mode that doesn't reach the client. */
export function channelLabel(channel: DeliveryMode): string {
  const key = LABELS[channel];
  return key ? t(key) : '';
}

/** The recipient's number or address, or what the channel does. */
export function channelDetail(channel: ClientChannel, { clientPhone, clientEmail }: PhoneAndEmail): string {
  switch (channel) {
    case 'sms':
      return clientPhone?.trim() || t('invoiceWizard.deliverySavedPhone');
    case 'email':
      return clientEmail?.trim() || t('invoiceWizard.deliverySavedEmail');
    case 'both':
      return t('quickAdd.emailPlusSms');
    case 'share':
      return t('invoiceWizard.channelShareDetail');
    case 'charge':
      return t('invoiceWizard.deliveryChargeAutopayDetail');
  }
}

export const sendsEmail = (channel?: DeliveryMode | null): boolean =>
  channel === 'email' || channel === 'both';
