import { toastError } from '@/app/ui/dialogs/service';
import { humanizeDbError } from '@/core/dbErrors';
import { getCachedBusinessId } from '@/core/identity';
import { isOfflineFailure } from '@/core/net';
import { getUserSafe } from '@/core/session';
import { t } from '@/i18n/messages';
import { setClientArchived } from './clientListData';

/** Takes the client out of the archive, and answers whether it did. Visits and AutoPay don't come back. */
export async function handleRestore(clientId: string): Promise<boolean> {
  try {
    const { data, error } = await getUserSafe();
    if (error && isOfflineFailure(error)) throw error;
    if (!data.user) return false;
    if (await setClientArchived(getCachedBusinessId() ?? data.user.id, clientId, false)) return true;
    toastError(t('clients.restoreFailed'));
  } catch (error) {
    toastError(humanizeDbError(error, t('clients.restoreFailed')));
  }
  return false;
}
