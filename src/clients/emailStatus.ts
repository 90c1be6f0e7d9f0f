import { UNDELIVERED_INVOICE_EMAIL_STATUSES } from '@/core/states';

const isUndeliveredEmailStatus = (status: unknown): boolean =>
  typeof status === 'string' && UNDELIVERED_INVOICE_EMAIL_STATUSES.includes(status);

/** For comparing two addresses. */
export const normaliseEmail = (address?: string | null): string => (address ?? '').trim().toLowerCase();

type Status = string | null | undefined;

/** The e-mail status of an invoice. An undelivered mail of one of its jobs outranks all others. */
export function invoiceEmailStatusFrom(jobStatuses: readonly Status[], own?: Status): string | null {
  return jobStatuses.find(isUndeliveredEmailStatus) || jobStatuses.find(Boolean) || own || null;
}

interface Mailed {
  email_status?: Status;
}

/** Whether the e-mail with an invoice or quote got lost. False if the document was texted or shared since. */
export function hasLostEmail(document: Mailed & { sent_via?: Status; jobs?: readonly Mailed[] }): boolean {
  const { sent_via: via, jobs = [] } = document;
  // Before the invoice is sent, the `email_status` of its jobs is about their booking notices.
  if (!via) return isUndeliveredEmailStatus(document.email_status);
  return (
    via.includes('email') && [document, ...jobs].some((one) => isUndeliveredEmailStatus(one.email_status))
  );
}

export interface LastInvoiceEmail {
  status: string | null;
  sentAt: string | null;
  sentTo: string | null;
}

interface EmailHistory {
  currentEmail?: string | null;
  last?: LastInvoiceEmail | null;
  /** The last change of the client's e-mail address on this phone. */
  change?: { address: string; at: string } | null;
  sendsViaOwnerMailbox?: boolean;
}

export function isEmailUndeliverable(history: EmailHistory): boolean {
  const { currentEmail, last, change, sendsViaOwnerMailbox } = history;
  const current = normaliseEmail(currentEmail);
  if (!current || !last || !isUndeliveredEmailStatus(last.status) || sendsViaOwnerMailbox) return false;
  const failedAt = normaliseEmail(last.sentTo);
  if (failedAt && failedAt !== current) return false;
  const wasCorrected = !!change && normaliseEmail(change.address) === current && isAfterSend(change.at, last);
  return !wasCorrected;
}

/** A send whose time is unknown counts as long ago. */
function isAfterSend(time: string, { sentAt }: LastInvoiceEmail): boolean {
  return !sentAt || Date.parse(time) > (Date.parse(sentAt) || 0);
}
