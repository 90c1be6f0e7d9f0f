import { confirmDialog } from '@/core/dialogs';
import { t } from '@/i18n/messages';

/** Asks whether the client of a moved visit shall be told of its new day. */
export const wantsToTellClient = (): Promise<boolean> =>
  confirmDialog({
    title: t('phase3.tellClientTitle'),
    message: t('phase3.tellClientBody'),
    confirmText: t('phase3.notify'),
    cancelText: t('settings.notNow'),
  });
