import { useState } from 'react';
import { toastError } from '@/core/dialogs';
import type { BookingClient } from '@/booking/types';
import { fetchBookingClient } from '@/clients/bookingClient';
import { logger } from '@/core/logging/logger';
import { t } from '@/i18n/messages';
import type { PricedLine } from '@/invoicing/lines/linesToBook';

export interface RebookRequest {
  clientId: string;
  /** Where the work was done; null is the client's own address. */
  propertyId: string | null;
  lines: PricedLine[];
  /** How long the job takes. Missing if the invoice had no job. */
  minutes?: number | null;
}

/** Books the work of an invoice once more. The booking wizard is open while there is a `rebookFor`. */
export function useRebook() {
  const [rebookFor, setRebookFor] = useState<(RebookRequest & { client: BookingClient }) | null>(null);

  async function handleRebook(request: RebookRequest): Promise<void> {
    const { clientId, lines } = request;
    logger.logEvent('rebook_prompt_accepted', { clientId, lineCount: lines.length });
    try {
      setRebookFor({ ...request, client: await fetchBookingClient(clientId) });
    } catch {
      toastError(t('invoices.addMoreWorkFail'));
    }
  }
  return { rebookFor, handleRebook, closeRebook: () => setRebookFor(null) };
}
