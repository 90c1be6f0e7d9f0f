import type { Row } from '@/core/database';
import { longToast, toastError } from '@/core/dialogs';
import { logger } from '@/core/logging/logger';
import { isDuplicateKey } from '@/core/net';
import { t } from '@/i18n/messages';
import { isSameColumnValue } from './compare';
import { clearRestampDue, markRestampDue } from './dueRestamps';
import type { QueuedAction } from './queue';
import type { Sender, Sent } from './sender';
import {
  ADDRESS_COLUMNS,
  PHONE_COLUMNS,
  RESTAMP_JOBS_FLAG,
  toServerClientInsert,
  toServerClientUpdate,
} from './shapes';
import { restampClientJobsQuery } from './restamp';
import { replaySteps } from './steps';

/** Throws if sending fails. */
export async function replayClientAction(action: QueuedAction, sender: Sender): Promise<Sent> {
  return action.op === 'CREATE' ? createClient(action, sender) : sendEdit(action, sender);
}

async function createClient(action: QueuedAction, sender: Sender): Promise<Sent> {
  const { payload, businessId } = action;
  const client = toServerClientInsert(payload, businessId ?? sender.businessId);
  try {
    const row = await sender.ask(sender.client.from('clients').insert(client).select().single());
    return { result: 'over', row };
  } catch (failure) {
    if (isDuplicateKey(failure)) return completeClient(action, sender);
    throw failure;
  }
}

/**
 * An earlier attempt has arrived, perhaps with older values. Updates them, unless somebody has edited the client since.
 */
async function completeClient(action: QueuedAction, sender: Sender): Promise<Sent> {
  const [row] = await sender.ask(sender.client.from('clients').select().eq('id', action.entityId));
  return row && row.updated_at === row.created_at ? updateClient(action, sender) : { result: 'over', row };
}

/** Columns that others have changed since the user saw them keep their new values, and the user is told. */
async function sendEdit(action: QueuedAction, sender: Sender): Promise<Sent> {
  const { entityId, payload, seen = {} } = action;
  if (!Object.keys(seen).length) return updateClient(action, sender);
  const [row] = await sender.ask(sender.client.from('clients').select().eq('id', entityId));
  const lost = row ? columnsChangedSince(row, payload, seen) : [];
  if (!row || !lost.length) return updateClient(action, sender);

  const left = Object.fromEntries(Object.entries(payload).filter(([column]) => !lost.includes(column)));
  const hasLeft = Object.keys(toServerClientUpdate(left)).length > 0;
  const sent: Sent = hasLeft
    ? await updateClient({ ...action, payload: left }, sender)
    : { result: 'over', row };
  // The other device has copied its address onto the visits.
  if (lost.includes('address_text')) await clearRestampDue(entityId);
  longToast(t('clientForm.changedElsewhere', { name: row.name }), 'error');
  return sent;
}

/** If one column of an address or of the phone numbers has changed, all of them are returned. */
function columnsChangedSince(
  row: Row<'clients'>,
  payload: QueuedAction['payload'],
  seen: QueuedAction['payload'],
): string[] {
  const changed = Object.keys(seen).filter((column) => {
    const stored = row[column as keyof typeof row];
    // The row has the user's own value if an earlier attempt has arrived.
    return ![seen, payload].some((known) => isSameColumnValue(column, stored, known[column]));
  });
  const groups = [ADDRESS_COLUMNS, PHONE_COLUMNS].filter((columns) =>
    columns.some((column) => changed.includes(column)),
  );
  return [...changed, ...groups.flat()];
}

async function updateClient({ entityId, payload }: QueuedAction, sender: Sender): Promise<Sent> {
  const { client, businessId } = sender;
  const patch = toServerClientUpdate(payload);
  const [row] = await sender.ask(
    client.from('clients').update(patch).eq('id', entityId).eq('user_id', businessId).select(),
  );
  const { address_text, lat = null, lng = null } = patch;
  if (row && address_text && payload[RESTAMP_JOBS_FLAG] === true) {
    const address = { address_text, lat, lng };
    await markRestampDue(entityId);
    await sender
      .ask(restampClientJobsQuery(client, businessId, entityId, address))
      .then(() => clearRestampDue(entityId))
      .catch(({ message }: Error) => {
        const reason = message.slice(0, 80);
        logger.logEvent('client_address_restamp_failed', { replay: true, reason });
        toastError(t('clientForm.addressReStampFailed'));
      });
  }
  if (row) await replaySteps().tellIfAutopayPaused(businessId, row, patch);
  return { result: 'over', row };
}
