import { confirmDialog } from '@/core/dialogs';
import { t } from '@/i18n/messages';

/** Whether the member wants a receipt that came by e-mail to count. */
export const askToAccept = (): Promise<boolean> =>
  confirmDialog({
    title: t('expenses.acceptOnSaveTitle'),
    message: t('expenses.acceptOnSaveBody'),
    confirmText: t('expenses.acceptExpense'),
  });
