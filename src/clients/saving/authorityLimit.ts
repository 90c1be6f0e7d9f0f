import { getClient } from '@/core/backend/state';
import { toCents } from '@/core/money';
import { dataOf } from '@/core/net';
import { canWait } from '@/core/offline/canWait';
import type { SavedClient } from '../types';

// The AutoPay limit is stored with the client and with the saved card. The card's limit applies.

const CALL_MS = 8000;

interface Authority {
  max_amount: number | null;
  max_amount_cents: number | null;
}

export interface LimitChange {
  /**
   * A lower limit is saved with the card first, and then with the client. A higher one is saved the other way round. So
   * if the save breaks off, the card has the lower of the two limits.
   */
  isLowering: boolean;
  write: () => Promise<void>;
}

const centsOf = ({ max_amount, max_amount_cents }: Authority): number | null =>
  max_amount_cents || (max_amount === null ? null : toCents(max_amount));

const activeOf = (businessId: string, clientId: string) => ({
  merchant_id: businessId,
  client_id: clientId,
  mandate_status: 'active',
});

/** What an edit must do to the saved card, if anything. `entered` is missing when the user left the limit alone. */
export async function planLimitChange(
  businessId: string,
  client: SavedClient,
  entered?: number | null,
): Promise<LimitChange | null> {
  const old = client.autopay_limit ?? null;
  if (!entered && old === null) return null;
  const active = activeOf(businessId, client.id);
  const authorities = await dataOf(
    getClient()
      .from('payment_authorities')
      .select('id, max_amount, max_amount_cents, clients(autopay_limit)')
      .match(active),
    CALL_MS,
  ).catch((failure: unknown) => {
    if (!entered && canWait(failure)) return [];
    throw failure;
  });

  // If no limit was entered, the stored one counts: somebody may have changed it since the form was filled.
  const limit = entered ?? authorities[0]?.clients?.autopay_limit;
  if (!limit) return null;
  const allowed = authorities.map(centsOf);
  if (!entered && allowed.every((cents) => cents === toCents(limit))) return null;
  return {
    isLowering: (!!entered && entered < (old ?? 0)) || allowed.some((cents) => (cents ?? 0) > toCents(limit)),
    write: () => writeAuthorityLimit(active, limit, authorities.length),
  };
}

async function writeAuthorityLimit(
  active: ReturnType<typeof activeOf>,
  limit: number,
  count: number,
): Promise<void> {
  if (!count) return;
  const changed = await dataOf(
    getClient()
      .from('payment_authorities')
      .update({ max_amount: limit, max_amount_cents: toCents(limit) })
      .match(active)
      .select('id'),
    CALL_MS,
  );
  if (changed.length !== count) throw new Error('authority_update_incomplete');
}
