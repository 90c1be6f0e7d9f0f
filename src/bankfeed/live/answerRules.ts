import { MAX_SPLIT } from '../../../supabase/functions/_shared/bank/differences';
import { sharesOf } from '../../../supabase/functions/_shared/bank/payable';
import type { FeedInvoice } from '../types';

type SplitInvoice = Pick<FeedInvoice, 'id' | 'clientId' | 'amountMinor' | 'faceMinor'>;

/** Converts an invoice for the rules that app and server share. */
export const payableOf = ({ id, amountMinor, faceMinor }: Omit<SplitInvoice, 'clientId'>) => ({
  id,
  cents: amountMinor,
  faceCents: faceMinor,
});

export interface SplitState {
  total: number;
  /** The ticked invoices can be confirmed. */
  ready: boolean;
  /** The ids of the unticked invoices that can't be added. */
  blocked: string[];
}

/** How much of the payment the ticked invoices make up. They must be of one client. */
export function splitState(paid: number, selected: SplitInvoice[], candidates: SplitInvoice[]): SplitState {
  const total = sharesOf(paid, selected.map(payableOf)).reduce((sum, cents) => sum + cents, 0);
  const clientId = selected[0]?.clientId;
  const isOneClients = selected.every((invoice) => invoice.clientId && invoice.clientId === clientId);
  const isFull = selected.length >= MAX_SPLIT;
  const isBlocked = (invoice: SplitInvoice) =>
    isFull || !invoice.clientId || (clientId !== undefined && invoice.clientId !== clientId);
  return {
    total,
    ready: selected.length >= 2 && selected.length <= MAX_SPLIT && isOneClients && total === paid,
    blocked: candidates
      .filter((invoice) => !selected.some(({ id }) => id === invoice.id) && isBlocked(invoice))
      .map(({ id }) => id),
  };
}
