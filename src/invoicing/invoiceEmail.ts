export interface EmailOutcome {
  /** "unconfirmed" may have gone out: the owner is asked to check before sending again. */
  kind: 'sent' | 'unconfirmed' | 'failed';
  code?: string;
  reason?: string;
  message?: string;
}

/** Invoices and quotes aren't e-mailed yet, so every try fails. */
export async function sendInvoiceEmail(_invoiceId: string): Promise<EmailOutcome> {
  return { kind: 'failed', code: 'unavailable' };
}
