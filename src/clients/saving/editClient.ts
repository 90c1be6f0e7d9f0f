import { toast, toastError } from '@/core/dialogs';
import { getClient } from '@/core/backend/state';
import { saveEdit } from '@/core/edits';
import { logger } from '@/core/logging/logger';
import { DataError, dataOf } from '@/core/net';
import { changeCachedClient } from '@/core/offline/caches';
import { canWait } from '@/core/offline/canWait';
import { clearRestampDue, isRestampDue, markRestampDue } from '@/core/offline/dueRestamps';
import { type NewAddress, restampClientJobsQuery, shouldRestampClientJobs } from '@/core/offline/restamp';
import { RESTAMP_JOBS_FLAG } from '@/core/offline/shapes';
import { type Author, updateClientOffline } from '@/core/offline/writers';
import { withAuthRetry } from '@/core/session';
import { t, type TextKey } from '@/i18n/messages';
import { signedInAuthor } from '@/jobs/writes/member';
import { isJobOfClient } from '@/jobs/writes/phoneCopy';
import { writeJobsOnline } from '@/jobs/writes/writeOnline';
import { syncCustomer } from './customerData';
import type { ClientValues } from '../form/values';
import type { SavedClient } from '../types';
import { planLimitChange } from './authorityLimit';
import { noteEmailChange } from './emailChange';
import { LimitNotSaved, reasonOf } from './failures';
import { tellIfAutopayPaused } from './pauseNotice';
import {
  addressColumns,
  type ClientRecord,
  changedClientColumns,
  type OfferedFields,
  CLIENT_COLUMN_GROUPS,
} from './record';
import { checkWaitingAfterSync } from './waiting';

interface Edit {
  businessId: string;
  author: Author;
  /** Before the edit. */
  client: SavedClient;
  changes: Partial<ClientRecord>;
  /** The new address for the unfinished visits. */
  newAddress: NewAddress | null;
}

export async function buildClientEdit(
  businessId: string,
  client: SavedClient,
  values: ClientValues,
  support: OfferedFields,
): Promise<Edit> {
  const author = signedInAuthor();
  const changes = changedClientColumns(client, values, support);
  const address = addressColumns(values);
  const isMoved = 'address_text' in changes && shouldRestampClientJobs(client, address);
  const { address_text } = address;
  const newAddress =
    address_text && (isMoved || (await isRestampDue(client.id))) ? { ...address, address_text } : null;
  return { businessId, author, client, changes: { ...changes, ...newAddress }, newAddress };
}

const stopWith = (key: TextKey) => (): never => {
  throw new LimitNotSaved(t(key));
};

/**
 * If somebody else has changed the address, phones or notes too, asks the user which to keep, and returns null if the
 * user cancels. `onWritten` is called once the backend has the changes, even if the save fails after that.
 */
export async function editClient(edit: Edit, onWritten: () => void): Promise<SavedClient | null> {
  const { businessId, client, changes, newAddress } = edit;
  const hasWaiting = await checkWaitingAfterSync(client.id);
  const limit = await planLimitChange(businessId, client, changes.autopay_limit).catch(
    stopWith('phase6.limitRetry'),
  );
  if (limit?.isLowering) await limit.write().catch(stopWith('phase6.limitRetry'));

  // Marked before the write, which may succeed although its answer is lost.
  if (newAddress) await markRestampDue(client.id);
  let row: SavedClient | null;
  try {
    // If the user's older changes still wait on the phone, the stored client lacks them. `saveEdit` would take this for
    // somebody else's edit, and ask which version to keep. Without column groups, it doesn't ask.
    row = await withAuthRetry(() => updateClient(edit, hasWaiting ? [] : CLIENT_COLUMN_GROUPS));
  } catch (failure) {
    if (limit) throw new LimitNotSaved(t('phase6.limitPartialRetry'));
    const isStillNew = hasWaiting && failure instanceof DataError && failure.code === 'PGRST116';
    if (!canWait(failure) && !isStillNew) throw failure;
    return keepOffline(edit);
  }
  if (!row) return null;
  onWritten();
  await changeCachedClient(client.id, row);
  if (hasWaiting && Object.keys(changes).length) await queueEdit(edit);
  await noteEmailChange(client.id, client, { ...client, ...changes });
  // If somebody else has changed the address too, the user may have chosen theirs. `row` has the chosen one.
  const { address_text, lat = null, lng = null } = row;
  if (newAddress && address_text) await restampJobs(businessId, client.id, { address_text, lat, lng });
  if (limit && !limit.isLowering) await limit.write().catch(stopWith('phase6.limitPartialRetry'));
  await tellIfAutopayPaused(businessId, row, changes);

  logger.logEvent('client_saved', { clientId: client.id, isNew: false });
  syncCustomer(client.id).catch((failure: unknown) => console.warn('Customer sync failed:', failure));
  return row;
}

/** The longest possible timer: the form itself says when a save is slow. */
const NO_LIMIT_MS = 2 ** 31 - 1;

const updateClient = ({ businessId, client, changes }: Edit, together: typeof CLIENT_COLUMN_GROUPS) =>
  saveEdit(
    'clients',
    { id: client.id, user_id: businessId },
    { loaded: client, changes, together, ms: NO_LIMIT_MS },
  );

const queueEdit = ({ author, client, changes, newAddress }: Edit): Promise<void> =>
  updateClientOffline(
    client.id,
    { ...changes, ...(newAddress && { [RESTAMP_JOBS_FLAG]: true }) },
    client.updated_at,
    { ...author, seen: Object.fromEntries(Object.entries(client).filter(([column]) => column in changes)) },
  );

async function keepOffline(edit: Edit): Promise<SavedClient> {
  const saved = { ...edit.client, ...edit.changes };
  await queueEdit(edit);
  await noteEmailChange(saved.id, edit.client, saved);
  logger.logEvent('add_client_save_error', { outcome: 'offline_edit', is_edit: true });
  toast(t('clientForm.savedOfflineEdit'));
  return saved;
}

async function restampJobs(businessId: string, clientId: string, address: NewAddress): Promise<void> {
  try {
    await writeJobsOnline(isJobOfClient(clientId), () =>
      dataOf(restampClientJobsQuery(getClient(), businessId, clientId, address)),
    );
    await clearRestampDue(clientId);
  } catch (failure) {
    logger.logEvent('client_address_restamp_failed', { reason: reasonOf(failure) });
    toastError(t('clientForm.addressReStampFailed'));
  }
}
