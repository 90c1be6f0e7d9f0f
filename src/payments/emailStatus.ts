export const UNDELIVERED_INVOICE_EMAIL_STATUSES = ['bounced', 'suppressed', 'complained', 'failed'];

/** For comparing two addresses. */
export const normaliseEmail = (address?: string | null): string => (address ?? '').trim().toLowerCase();
