import { toastError } from '@/core/dialogs';
import { buildSettings } from '@/core/buildSettings';
import { t } from '@/i18n/messages';
import { links } from '@/platform/links';

/** Opens a page of our site, such as "/terms". */
export async function openSitePage(path: string): Promise<void> {
  try {
    await links.open(buildSettings.siteUrl() + path);
  } catch {
    toastError(t('common.connectionRetry'));
  }
}
