import { getClient } from '@/core/backend/state';
import { replyOf } from '@/core/net';

const SYNC_MS = 10_000;

/** Tells the card processor the client's present name and contacts. */
export const syncCustomer = (clientId: string) =>
  replyOf(getClient().functions.invoke('sync-stripe-customer', { body: { clientId } }), SYNC_MS);
