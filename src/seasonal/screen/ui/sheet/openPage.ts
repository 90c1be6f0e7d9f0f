import { toastError } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import { links } from '@/platform/links';

/** Shows a client's page in the phone's browser. Does nothing without an address. */
export async function openPage(address: string | null): Promise<void> {
  if (address) await links.open(address).catch(() => toastError(t('seasonals.linkFailed')));
}
