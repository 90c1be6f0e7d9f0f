import { longToast } from '@/core/dialogs';
import { isStaff } from '@/core/identity';
import { tPlural } from '@/i18n/messages';

/**
 * Tells the user that sent invoices became void, as their visits were deleted or skipped. Crew aren't told, as they see
 * no invoices.
 */
export function tellOfVoidedInvoices(count: number): void {
  if (count && isStaff()) longToast(tPlural('jobCard.invoicesVoided', count));
}
