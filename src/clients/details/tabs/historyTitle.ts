import { t } from '@/i18n/messages';

/** "HISTORY (3)". A list that couldn't be loaded isn't said to be empty. */
export const historyTitle = (count: number, isLoaded: boolean): string =>
  count || isLoaded ? `${t('client.history')} (${count})` : t('client.history');
