import { confirmDialog } from '@/core/dialogs';
import { getCachedCountry } from '@/core/identity';
import { t } from '@/i18n/messages';
import { getCurrencySymbol } from '@/i18n/tax';

export function confirmNoPrice(): Promise<boolean> {
  const symbol = getCurrencySymbol(getCachedCountry());
  return confirmDialog({
    title: t('quickAdd.noPrice'),
    message: t('quickAdd.zeroPriceConfirm', { symbol }),
    confirmText: t('quickAdd.zeroPriceYes', { symbol }),
    cancelText: t('quickAdd.goBack'),
  });
}
