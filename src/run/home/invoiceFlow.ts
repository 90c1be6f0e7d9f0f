/*
 * Keeps which job the invoice wizard is open for and in what mode. `prepareInvoice` opens it,
 * `close` empties the state, and `onInvoiceSent` logs the job, closes the wizard and reloads the
 * run.
 */
import { useCallback, useMemo, useState } from 'react';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { logger } from '@/core/logging/logger';
import type { HomeJob } from './types';

export type InvoiceMode = 'send' | 'resend' | 'charge';

export type InvoiceFlow = ReturnType<typeof useInvoiceFlow>;

/** Hands a job of the run to the invoice wizard. */
export function useInvoiceFlow(reload: () => unknown) {
  // Job and mode share one value, so they change together; null means that the wizard is closed.
  const [open, setOpen] = useState<{ job: HomeJob; mode: InvoiceMode } | null>(null);

  const prepareInvoice = useCallback(
    (job: HomeJob, mode: InvoiceMode = 'send') => setOpen({ job, mode }),
    [],
  );
  const close = useCallback(() => setOpen(null), []);
  // `open` still holds the job while this runs, so the event can name it.
  const onInvoiceSent = useStableCallback(() => {
    logger.logEvent('invoice_sent', { jobId: open?.job.id });
    close();
    void reload();
  });

  // The object stays the same until the wizard opens or closes, provided that the callbacks keep
  // their identity.
  return useMemo(
    () => ({
      visible: !!open,
      jobForModal: open?.job ?? null,
      modeForModal: open?.mode ?? null,
      prepareInvoice,
      close,
      onInvoiceSent,
    }),
    [open, prepareInvoice, close, onInvoiceSent],
  );
}
