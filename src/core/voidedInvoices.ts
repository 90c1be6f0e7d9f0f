import { longToast } from '@/core/dialogs';
import { isOwnerOrOffice } from '@/core/identity';
import { tPlural } from '@/i18n/messages';

/**
 * Tells the user that deleting or skipping visits has voided invoices that were sent. Crew aren't told, as they see no
 * invoices.
 */
export function tellOfVoidedInvoices(count: number): void {
  if (count && isOwnerOrOffice()) longToast(tPlural('jobCard.invoicesVoided', count));
}
