import { confirmDialog } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import { getCurrencySymbol } from '@/i18n/tax';

/** Asks before a quote without a price is sent or saved. Null when the user goes back. */
export async function runWithZeroQuoteConfirmation<T>(
  isQuote: boolean,
  total: number | null,
  country: string | null | undefined,
  run: () => T | Promise<T>,
): Promise<T | null> {
  if (!isQuote || total !== 0) return run();
  const symbol = getCurrencySymbol(country);
  const isMeant = await confirmDialog({
    title: t('phase4.zeroQuoteTitle'),
    message: t('phase4.zeroQuoteConfirm', { symbol }),
    confirmText: t('phase4.zeroQuoteYes', { symbol }),
    cancelText: t('quickAdd.goBack'),
  });
  return isMeant ? run() : null;
}
