import { useState } from 'react';
import { toastError } from '@/core/dialogs';
import type { BookingClient, PricedLine } from '@/booking/types';
import { readBookingClient } from '@/clients/bookingClient';
import { logger } from '@/core/logging/logger';
import { t } from '@/i18n/messages';

export interface RebookRequest {
  clientId: string;
  lines: PricedLine[];
}

/** The work of an invoice, to be booked once more. Its booking wizard is open while there is a `rebookFor`. */
export function useRebook() {
  const [rebookFor, setRebookFor] = useState<{ client: BookingClient; lines: PricedLine[] } | null>(null);

  async function handleRebook({ clientId, lines }: RebookRequest): Promise<void> {
    logger.logEvent('rebook_prompt_accepted', { clientId, lineCount: lines.length });
    try {
      setRebookFor({ client: await readBookingClient(clientId), lines });
    } catch {
      toastError(t('invoices.addMoreWorkFail'));
    }
  }
  return { rebookFor, handleRebook, closeRebook: () => setRebookFor(null) };
}
