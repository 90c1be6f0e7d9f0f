import { toastError } from '@/core/dialogs';
import { settings } from '@/core/settings';
import { t } from '@/i18n/messages';
import { links } from '@/platform/links';

/** Opens a page of our site, such as "/terms". */
export async function openSitePage(path: string): Promise<void> {
  try {
    await links.open(settings.siteUrl() + path);
  } catch {
    toastError(t('common.connectionRetry'));
  }
}
