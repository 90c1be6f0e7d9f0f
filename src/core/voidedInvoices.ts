import { longToast } from '@/core/dialogs';
import { isStaff } from '@/core/identity';
import { tPlural } from '@/i18n/messages';

/** Clients were sent these invoices, and owe them no more, as the visits were deleted or skipped. Crew see no invoices. */
export function tellOfVoidedInvoices(count: number): void {
  if (count && isStaff()) longToast(tPlural('jobCard.invoicesVoided', count));
}
