import { t } from '@/i18n/messages';

/** "HISTORY (3)". Without the "(0)" if the list couldn't be loaded. */
export const historyTitle = (count: number, isLoaded: boolean): string =>
  count || isLoaded ? `${t('client.history')} (${count})` : t('client.history');
