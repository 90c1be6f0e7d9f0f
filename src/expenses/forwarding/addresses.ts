import { buildSettings } from '@/core/buildSettings';

/** Whether a country's businesses can send receipts by e-mail. */
const RECEIPT_FORWARDING_ENABLED: Readonly<Record<string, boolean>> = { AU: true, US: false, GB: false };

export const isReceiptForwardingLive = (country: string | null | undefined): boolean =>
  !!country && RECEIPT_FORWARDING_ENABLED[country.toUpperCase()] === true;

/** Where the business's receipts are mailed to. Null where they can't be. */
export function receiptForwardAddress(
  country: string | null | undefined,
  routingKey: string | null | undefined,
): string | null {
  const code = country?.toUpperCase() === 'UK' ? 'GB' : country;
  if (!code || !isReceiptForwardingLive(code) || !/^[a-z\d]+$/i.test(routingKey ?? '')) return null;
  return `expenses+${code}${routingKey}`.toLowerCase() + `@${buildSettings.receiptMailDomain()}`;
}
