import { useCallback, useState } from 'react';
import { toastUnlessNotice, toastError } from '@/core/dialogs';
import { logger } from '@/core/logging/logger';
import { t } from '@/i18n/messages';
import { fetchBookingClient } from '@/clients/bookingClient';

interface InvoicedJob {
  id: string;
  invoice_id?: string | null;
  property_id?: string | null;
  invoice?: { invoice_number?: number | null } | null;
  client?: { id?: string | null } | null;
}

interface ExtraWorkTarget {
  invoice: { id: string; invoice_number: number | null };
  client: Awaited<ReturnType<typeof fetchBookingClient>>;
  /** Where the invoiced job is; null is the client's own address. */
  propertyId: string | null;
}

/** Books more work for an open invoice. The booking wizard is open while there is a target. */
export function useExtraWork(reload: () => unknown) {
  const [extraWorkTarget, setTarget] = useState<ExtraWorkTarget | null>(null);

  const bookMoreWork = useCallback(async (job: InvoicedJob) => {
    const [invoiceId, clientId] = [job.invoice_id, job.client?.id];
    if (!invoiceId || !clientId) return toastError(t('invoices.addMoreWorkNoClient'));
    logger.logEvent('add_more_work_pressed', { jobId: job.id, invoiceId });
    try {
      const client = await fetchBookingClient(clientId);
      const invoice = { id: invoiceId, invoice_number: job.invoice?.invoice_number ?? null };
      setTarget({ invoice, client, propertyId: job.property_id ?? null });
    } catch {
      toastError(t('invoices.addMoreWorkFail'));
    }
  }, []);

  const closeExtraWork = () => setTarget(null);

  function onExtraWorkBooked(): void {
    const number = extraWorkTarget?.invoice.invoice_number;
    closeExtraWork();
    void reload();
    toastUnlessNotice(number ? t('invoices.bookedExtra', { number }) : t('invoices.bookedExtraGeneric'));
  }

  return { extraWorkTarget, bookMoreWork, closeExtraWork, onExtraWorkBooked };
}
