import { randomUUID } from 'node:crypto';
import type { BankConnection } from '../../supabase/functions/_shared/bank/types.ts';

/** A linked account from which nothing has come yet. */
export const aBankConnection = (fields: Partial<BankConnection> = {}): BankConnection => ({
  id: randomUUID(),
  status: 'active',
  institution_name: 'Wattle Bank',
  display_name: 'Business account',
  last4: '1001',
  balance_current_cents: null,
  last_synced_at: null,
  sync_error: null,
  history_note: null,
  created_at: new Date().toISOString(),
  disconnected_at: null,
  livemode: true,
  ...fields,
});
