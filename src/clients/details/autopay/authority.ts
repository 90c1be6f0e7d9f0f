import type { Row } from '@/core/database';
import type { SavedClient } from '../../types';

/** The state of a client's AutoPay. */
export interface Authority {
  /** The client has saved a way to pay. */
  mandateExists: boolean;
  isPaused: boolean;
  /** If "client" or "card_swap", AutoPay can't be resumed on the client's page. */
  pausedBy: string | null;
  /** AutoPay is set up, and not paused. */
  hasAuthority: boolean;
  /** The highest amount for one charge. */
  maxAmount: number | null;
  /** The last charge failed, and AutoPay wasn't set up again since. */
  wasDeclined: boolean;
  /** The client once saved a way to pay, and has to set up AutoPay again. */
  needsMigration: boolean;
}

type ActiveRow = Pick<
  Row<'payment_authorities'>,
  'autopay_state' | 'is_paused' | 'paused_by' | 'max_amount' | 'was_declined'
>;

export function authorityOf(
  row: ActiveRow | null,
  client: Pick<SavedClient, 'stripe_customer_id'> | null,
): Authority {
  const mandateExists = !!row && row.autopay_state !== 'off';
  return {
    mandateExists,
    isPaused: !!row?.is_paused,
    pausedBy: row?.paused_by ?? null,
    hasAuthority: row?.autopay_state === 'on',
    maxAmount: row?.max_amount ?? null,
    wasDeclined: !!row?.was_declined,
    needsMigration: !!client?.stripe_customer_id && !mandateExists,
  };
}

/** Whether to offer a new setup, which ends a pause or allows a higher limit. */
export const needsNewSetup = (
  { pausedBy, maxAmount }: Authority,
  { autopay_limit }: Pick<SavedClient, 'autopay_limit'>,
): boolean => !!pausedBy || (maxAmount !== null && (autopay_limit ?? 0) > maxAmount);

export const withPause = (authority: Authority, isPaused: boolean): Authority => ({
  ...authority,
  isPaused,
  pausedBy: isPaused ? authority.pausedBy : null,
  hasAuthority: authority.mandateExists && !isPaused,
});
