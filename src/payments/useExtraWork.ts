import { useCallback, useState } from 'react';
import { toastUnlessNotice, toastError } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import { readBookingClient } from '@/clients/bookingClient';
import type { HomeScope } from '@/run/home/scope';
import type { SheetJob } from '@/run/home/money/sheetJob';

interface ExtraWorkTarget {
  invoice: { id: string; invoice_number: number | null };
  client: Awaited<ReturnType<typeof readBookingClient>>;
}

/** More work for an invoice that is still open. Its booking wizard is open while there is a target. */
export function useExtraWork({ data }: HomeScope) {
  const [extraWorkTarget, setTarget] = useState<ExtraWorkTarget | null>(null);

  const bookMoreWork = useCallback(async ({ invoice_id, clientId, invoice }: SheetJob) => {
    if (!invoice_id || !clientId) return toastError(t('invoices.addMoreWorkNoClient'));
    try {
      const client = await readBookingClient(clientId);
      setTarget({ invoice: { id: invoice_id, invoice_number: invoice?.invoice_number ?? null }, client });
    } catch {
      toastError(t('invoices.addMoreWorkFail'));
    }
  }, []);

  const closeExtraWork = () => setTarget(null);

  function onExtraWorkBooked(): void {
    const number = extraWorkTarget?.invoice.invoice_number;
    closeExtraWork();
    void data.fetchRemoteData();
    toastUnlessNotice(number ? t('invoices.bookedExtra', { number }) : t('invoices.bookedExtraGeneric'));
  }

  return { extraWorkTarget, bookMoreWork, closeExtraWork, onExtraWorkBooked };
}
