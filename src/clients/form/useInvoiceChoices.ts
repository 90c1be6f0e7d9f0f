import { useLoad } from '@/app/ui/useLoad';
import { getCachedBusinessId, getCachedCountry, isOwnerOrOffice } from '@/core/identity';
import { normalizeBusinessCountry } from '../../../supabase/functions/_shared/country';
import { fetchPaymentChoices, checkDeliveryColumn } from './formData';
import type { OpenedClientForm } from './useOpening';

export type InvoiceChoices = ReturnType<typeof useInvoiceChoices>;

/** Whether the form asks how the client gets invoices, and how they pay. */
export function useInvoiceChoices({ client }: OpenedClientForm, isVisible: boolean) {
  const isNew = !client;
  const { data: hasColumn } = useLoad(
    async () => isVisible && isNew && checkDeliveryColumn(),
    [isVisible, isNew],
  );

  const isPaymentAllowed =
    isOwnerOrOffice() &&
    normalizeBusinessCountry(getCachedCountry()) === 'US' &&
    (!client || 'usual_payment_method' in client);
  const businessId = isVisible && isPaymentAllowed ? getCachedBusinessId() : null;
  const { data: paymentChoices = [] } = useLoad(
    async () => (businessId ? fetchPaymentChoices(businessId) : []),
    [businessId],
  );

  return {
    invoiceDeliverySupported: client ? 'invoice_delivery' in client : !!hasColumn,
    usualPaymentSupported: paymentChoices.length > 0,
    paymentChoices,
  };
}
