/*
 * Collects the hints for choosing a channel and saves the choice. `loadChannelHints` starts five
 * lookups side by side and returns them as one object. The reads made in this module each turn
 * their own failure into null or undefined, so one that fails doesn't take the others with it.
 * `saveClientInvoiceDelivery` likewise reports a failure as its return value instead of throwing.
 */
import { type ClientEmailChange, readClientEmailChange } from '@/clients/saving/emailChange';
import { saveClientColumns } from '@/clients/saving/saveColumns';
import { getClient } from '@/core/backend/state';
import { logger } from '@/core/logging/logger';
import { dataOf, messageOf, withTimeout } from '@/core/net';
import { invoiceEmailStatusFrom, type LastInvoiceEmail } from '@/clients/emailStatus';
import { ownerMailboxSendsEmail } from '@/messaging/ownerMailbox';
import type { SendChannel } from './sendChannels';

// What helps to choose how an invoice reaches its client. The wizard waits for these reads, but can do without them. So
// the timeouts are short, and failed reads are ignored.

const READ_MS = 3000;
const WRITE_MS = 4000;
/**
 * Postgres puts nulls first in a descending order, so an invoice without a send date would
 * otherwise count as the newest.
 */
const NEWEST_FIRST = { ascending: false, nullsFirst: false };

export interface ChannelHints {
  /** Null when the client has no saved choice, absent when it couldn't be read. */
  saved?: SendChannel | null;
  lastSentVia: string | null;
  lastInvoiceEmail: LastInvoiceEmail | null;
  emailChange: ClientEmailChange | null;
  sendsViaOwnerMailbox: boolean;
}

type ClientAtHand = { id?: string; invoice_delivery?: SendChannel | null } | null;

/** Undefined when the row was read without that column. */
const savedChannelFromRow = (client?: ClientAtHand): SendChannel | null | undefined =>
  client?.invoice_delivery;

async function loadSavedChannel(clientId: string, atHand?: ClientAtHand) {
  const saved = savedChannelFromRow(atHand);
  // Null is returned here as well, since it means that the client has no saved choice. Only
  // undefined, from a missing row or a row without the column, leads to a read.
  if (saved !== undefined) return saved;
  const read = getClient().from('clients').select('invoice_delivery').eq('id', clientId).maybeSingle();
  // A failed read has to stay undefined, because null would claim that the client has no saved
  // choice.
  return dataOf(read, READ_MS).then(savedChannelFromRow, () => undefined);
}

async function loadLastSentVia(clientId: string): Promise<string | null> {
  const read = getClient()
    .from('invoices')
    .select('sent_via')
    .eq('client_id', clientId)
    .not('sent_via', 'is', null)
    .order('last_sent_at', NEWEST_FIRST)
    .limit(1)
    .maybeSingle();
  const invoice = await dataOf(read, READ_MS).catch(() => null);
  return invoice?.sent_via ?? null;
}

async function loadLastInvoiceEmail(clientId: string): Promise<LastInvoiceEmail | null> {
  const read = getClient()
    .from('invoices')
    .select(
      'email_status, last_sent_at, last_delivered_email, client_email_snapshot, jobs!jobs_invoice_id_fkey(email_status)',
    )
    .eq('client_id', clientId)
    .ilike('sent_via', '%email%')
    .order('last_sent_at', NEWEST_FIRST)
    .limit(1)
    .maybeSingle();
  const invoice = await dataOf(read, READ_MS).catch(() => null);
  if (!invoice) return null;
  // Several jobs can belong to one invoice, each with an e-mail status of its own.
  // `invoiceEmailStatusFrom` makes one status of theirs and the invoice's.
  const ofJobs = invoice.jobs.map((job) => job.email_status);
  // For `sentTo`, `||` passes over an empty address as well as null, so the snapshot is used in
  // both cases.
  return {
    status: invoiceEmailStatusFrom(ofJobs, invoice.email_status),
    sentAt: invoice.last_sent_at,
    sentTo: invoice.last_delivered_email || invoice.client_email_snapshot || null,
  };
}

/** Never throws. */
export async function loadChannelHints(clientId: string, atHand?: ClientAtHand): Promise<ChannelHints> {
  // `Promise.all` rejects as soon as one lookup does, so a lookup added here must handle its own
  // failure. As they run together, the three timed reads of this module take about 3 seconds at
  // worst, not 9.
  const [saved, lastSentVia, lastInvoiceEmail, emailChange, sendsViaOwnerMailbox] = await Promise.all([
    loadSavedChannel(clientId, atHand),
    loadLastSentVia(clientId),
    loadLastInvoiceEmail(clientId),
    readClientEmailChange(clientId),
    ownerMailboxSendsEmail(),
  ]);
  return { saved, lastSentVia, lastInvoiceEmail, emailChange, sendsViaOwnerMailbox };
}

/** Returns null once the channel is saved for the client, else the failure's text. */
export async function saveClientInvoiceDelivery(
  clientId: string,
  channel: SendChannel,
): Promise<string | null> {
  try {
    await withTimeout(saveClientColumns(clientId, { invoice_delivery: channel }), WRITE_MS);
    return null;
  } catch (failure) {
    // Null means success to the caller, so a failure without a text still needs one. The caller
    // gets the whole reason, and only the log entry is cut to 80 characters.
    const reason = messageOf(failure) || 'error';
    logger.logEvent('client_invoice_delivery_save_failed', { reason: reason.slice(0, 80) });
    return reason;
  }
}
