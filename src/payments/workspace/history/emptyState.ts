import type { TextKey } from '@/i18n/messages';
import type { StatusFilter } from './types';

const BY_STATUS: Record<StatusFilter, TextKey> = {
  all: 'invoices.empty',
  unpaid: 'invoices.emptyToInvoice',
  invoiced: 'invoices.emptyOwed',
  paid: 'invoices.emptyPaid',
};

/** Why the list is empty. It never says "nothing" before the backend has answered for these filters. */
export function invoiceEmptyStateKey(
  resultsMatchScope: boolean,
  search: string,
  status: StatusFilter,
): TextKey {
  if (!resultsMatchScope) return 'phaseB1.searching';
  return search.trim() ? 'invoices.emptySearch' : BY_STATUS[status];
}
