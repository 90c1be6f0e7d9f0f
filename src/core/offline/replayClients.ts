import { toastError } from '@/core/dialogs';
import { logger } from '@/core/logging/logger';
import { isDuplicateKey } from '@/core/net';
import { t } from '@/i18n/messages';
import { clearRestampDue, markRestampDue } from './dueRestamps';
import type { QueuedAction } from './queue';
import type { Sender, Sent } from './sender';
import { RESTAMP_JOBS_FLAG, toServerClientInsert, toServerClientUpdate } from './shapes';
import { restampClientJobsQuery } from './restamp';
import { replaySteps } from './steps';

/** The last change wins. Throws if sending fails. */
export async function replayClientAction(action: QueuedAction, sender: Sender): Promise<Sent> {
  return action.op === 'CREATE' ? createClient(action, sender) : updateClient(action, sender);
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
