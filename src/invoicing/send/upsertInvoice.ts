import { makeShareToken, withInvoiceNumber } from '@/booking/quoteNumbers';
import { invoiceLockedEditMessage } from '@/core/dbErrors';
import { logger } from '@/core/logging/logger';
import { isDuplicateKey, messageOf } from '@/core/net';
import { withAuthRetry } from '@/core/session';
import { t } from '@/i18n/messages';
import { sendWaitingTaps } from '@/jobs/writes/writeOnline';
import type { InvoiceSendRequest, SavedInvoice } from '../types';
import { contentColumns, draftColumns, statusAfterSave, visitColumns } from './columns';
import { draftIdFor, forgetDraftId, newDraftIdFor } from './draftIds';
import { failAs } from './failures';
import {
  fetchInvoiceState,
  insertInvoice,
  insertInvoiceOfVisit,
  type InvoiceState,
  markUnitBilling,
  updateIfUnchanged,
} from './sendData';
import { isStandaloneJob } from './standaloneJob';
import { linkVisit } from './visitWrites';

/**
 * Saves an invoice or a quote, and links its visit to it. It can be repeated after any failure without making a
 * second document. Its errors are in words for the user.
 */
export async function upsertInvoice(request: InvoiceSendRequest): Promise<SavedInvoice> {
  const { job, financials } = request;
  if (financials.total == null) throw new Error(t('invoiceWizard.noPriceSet'));
  const hasVisit = !isStandaloneJob(job);
  if (hasVisit && !(await sendWaitingTaps([job.id]))) throw new Error(t('common.connectionRetry'));

  const existing = job.invoice_id ? await readState(job.invoice_id) : null;
  const saved = await (existing ? saveOver(existing, request) : saveNew(request));
  // A visit that voiding has freed is to be invoiced anew.
  if (hasVisit && existing?.status !== 'void') await billVisit(request, saved.invoiceId);

  await forgetDraftId(request, saved.invoiceId);
  logger.logEvent('invoice_created', { jobId: job.id, invoiceId: saved.invoiceId });
  return saved;
}

const readState = (id: string) => fetchInvoiceState(id).catch(failAs('invoiceWizard.failedToFetchInvoice'));

async function saveNew(request: InvoiceSendRequest): Promise<SavedInvoice> {
  const failed = failAs('invoiceWizard.failedToCreateInvoice');
  const id = await draftIdFor(request);
  try {
    return await insertDraft(id, request);
  } catch (failure) {
    if (messageOf(failure) === 'visit_billed_elsewhere') throw new Error(t('phase3.bookingChanged'));
    if (!isDuplicateKey(failure) || !failure.message.includes('invoices_pkey')) return failed(failure);
  }

  const landed = await readState(id);
  // Without a visit, nothing says that a document which has gone out since is for the same work.
  const isSameWork = isStandaloneJob(request.job) ? landed.status === 'draft' : landed.status !== 'void';
  if (isSameWork) return saveOver(landed, request);
  return insertDraft(await newDraftIdFor(request), request).catch(failed);
}

function insertDraft(id: string, request: InvoiceSendRequest): Promise<SavedInvoice> {
  const shareToken = makeShareToken();
  const insert = async (invoiceNumber: number) => {
    const row = { ...draftColumns(request), id, invoice_number: invoiceNumber, share_token: shareToken };
    const { job } = request;
    const invoiceDate = await (isStandaloneJob(job) ? insertInvoice(row) : insertInvoiceOfVisit(job.id, row));
    return { invoiceId: id, invoiceNumber, shareToken, invoiceDate };
  };
  return withAuthRetry(() => withInvoiceNumber(request.userId, insert));
}

async function saveOver(row: InvoiceState, request: InvoiceSendRequest): Promise<SavedInvoice> {
  const isQuote = request.isQuote || row.type === 'quote';
  if (row.status === 'processing' || row.processing_at) throw new Error(invoiceLockedEditMessage());
  if (isQuote && row.accepted_at) throw new Error(t('quoteExpiry.acceptedWhileEditing'));

  const shareToken = row.share_token || (await addShareToken(row));
  const columns = { ...contentColumns({ ...request, isQuote }), status: statusAfterSave(row) };
  const isSaved = await updateIfUnchanged(row, columns).catch(failAs('invoiceWizard.failedToUpdateInvoice'));
  if (!isSaved) {
    throw new Error(t(isQuote ? 'quoteExpiry.acceptedWhileEditing' : 'invoiceWizard.justPaidOrCancelled'));
  }
  return { invoiceId: row.id, invoiceNumber: row.invoice_number, shareToken, invoiceDate: row.created_at };
}

async function addShareToken(row: InvoiceState): Promise<string> {
  const share_token = makeShareToken();
  const write = updateIfUnchanged(row, { share_token });
  const isSaved = await write.catch(failAs('invoiceWizard.failedToSaveInvoiceLink'));
  if (!isSaved) throw new Error(t('invoiceWizard.invoiceLockedCannotChange'));
  return share_token;
}

async function billVisit({ job, items }: InvoiceSendRequest, invoiceId: string): Promise<void> {
  const link = linkVisit(job.id, invoiceId, visitColumns(job, items));
  if ((await link.catch(failAs('invoiceWizard.failedToLinkInvoiceToJob'))) === 'billed_elsewhere') {
    throw new Error(t('phase3.bookingChanged'));
  }

  const client = job.clients;
  if (client && !client.unit_billing && items.some(({ quantity }) => quantity != null)) {
    // The mark only decides how this client's next lines open.
    await markUnitBilling(client.id).catch(() => {});
  }
}
