import type { ReactNode } from 'react';
import type { LiveFeed } from '../../../../supabase/functions/_shared/bank/types';
import type { FeedActionOptions } from '../../connections/liveFeedData';
import type { FeedInvoice, FeedPayment } from '../../types';

/** What the answer says beyond the one invoice: at most one of them. */
export type WhoPaidExtra = Pick<FeedActionOptions, 'difference' | 'payerOverride' | 'invoiceIds'>;

/** The list whose lines are answered. */
export interface WhoPaidHost {
  /** None until it is loaded. */
  feed: LiveFeed | undefined;
  invoices: FeedInvoice[];
  /** An answer is on its way, and no other may be sent. */
  isBusy: boolean;
  confirm: (payment: FeedPayment, invoiceId: string, remember: boolean, extra?: WhoPaidExtra) => void;
}

interface WhoPaid {
  openPicker: (payment: FeedPayment) => void;
  /** Several invoices may have been paid by it together. */
  canPick: (payment: FeedPayment) => boolean;
  sheet: ReactNode;
}

/** The sheet in which the owner says which invoices a payment paid. */
export function useWhoPaid(_host: WhoPaidHost): WhoPaid {
  return { openPicker: () => undefined, canPick: () => false, sheet: null };
}
