import { t, type TextKey } from '@/i18n/messages';
import type { SendChannel } from '@/invoicing/sendChannels';

const LABEL_KEYS = new Map<unknown, TextKey>([
  ['email', 'client.invoiceDeliveryEmail'],
  ['sms', 'client.invoiceDeliverySms'],
  ['both', 'client.invoiceDeliveryBoth'],
  ['share', 'client.invoiceDeliveryShare'],
]);

/** In the order in which they are offered. Null lets the app choose. */
export const INVOICE_DELIVERIES: readonly (SendChannel | null)[] = [null, 'email', 'sms', 'both', 'share'];

export const invoiceDeliveryLabel = (value?: string | null): string =>
  t(LABEL_KEYS.get(value) ?? 'client.invoiceDeliveryAuto');
