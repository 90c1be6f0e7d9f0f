import { amountWithCents } from '@/core/money';
import { mediumDay } from '@/i18n/dates';
import { getDateLocale } from '@/i18n/locale';
import { t } from '@/i18n/messages';
import { getCurrencySymbol } from '@/i18n/tax';
import { type PaymentReceipt, receiptDayKey } from './receipts';

/** A receipt in words. */
export interface ListedReceipt {
  receipt: PaymentReceipt;
  name: string;
  amount: string;
  /** What was paid for. */
  subject: string;
  day: string;
  isFirstOfDay: boolean;
}

export function listedReceipts(
  receipts: PaymentReceipt[],
  country: string | null,
  zone: string,
): ListedReceipt[] {
  const locale = getDateLocale(country);
  const dayKeys = receipts.map(({ receivedAt }) => receiptDayKey(receivedAt, zone));

  return receipts.map((receipt, place) => {
    const dayKey = dayKeys[place];
    return {
      receipt,
      name: receipt.clientName || t('quotes.unknownClient'),
      amount: amountWithCents(receipt.amount, getCurrencySymbol(country)),
      subject: receipt.invoiceId
        ? t('phase7.receiptInvoice', { number: receipt.invoiceNumber })
        : receipt.description || t('phase7.receiptCashJob'),
      day: dayKey ? mediumDay(dayKey, locale) : '',
      isFirstOfDay: dayKey !== dayKeys[place - 1],
    };
  });
}
