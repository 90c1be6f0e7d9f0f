/*
 * Takes a client out of the archive and shows a toast for success or failure; an error thrown on
 * the way becomes a toast and false, so the promise doesn't reject.
 */
import { toastError, toastSuccess } from '@/core/dialogs';
import { humanizeDbError } from '@/core/dbErrors';
import { fetchBusinessId } from '@/core/session';
import { t } from '@/i18n/messages';
import { setClientArchived } from '../clientListData';

/** Visits and AutoPay aren't restored. */
export async function handleRestore(clientId: string): Promise<boolean> {
  try {
    const businessId = await fetchBusinessId();
    // Gives up without a toast.
    if (!businessId) return false;
    if (await setClientArchived(businessId, clientId, false)) {
      toastSuccess(t('clients.restoredWithoutBookings'));
      return true;
    }
    toastError(t('clients.restoreFailed'));
  } catch (error) {
    toastError(humanizeDbError(error, t('clients.restoreFailed')));
  }
  return false;
}
