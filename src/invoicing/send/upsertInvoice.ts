import { makeShareToken, withInvoiceNumber } from '../invoiceNumbers';
import { invoiceLockedEditMessage } from '@/core/dbErrors';
import { changesOf, saveEdit } from '@/core/edits';
import { logger } from '@/core/logging/logger';
import { amountWithCents } from '@/core/money';
import { isDuplicateKey, messageOf } from '@/core/net';
import { withAuthRetry } from '@/core/session';
import { isOneOf, OPEN_INVOICE_STATUSES } from '@/core/states';
import { t } from '@/i18n/messages';
import { sendWaitingTaps } from '@/jobs/writes/writeOnline';
import { itemAndMoneyColumns } from '../../../supabase/functions/_shared/invoices/financials';
import { invoiceItemsToLineItems } from '../lines/invoiceLines';
import type { Invoice, InvoiceSendRequest, SavedInvoice } from '../types';
import { detailColumns, draftColumns, statusAfterSave, visitColumns } from './columns';
import { draftIdFor, forgetDraftId, newDraftIdFor } from './draftIds';
import { rethrowWithText } from './failures';
import {
  fetchInvoice,
  fetchInvoiceOfVisit,
  insertInvoice,
  insertInvoiceOfVisit,
  markClientUnitBilling,
  STEP_MS,
  updateIfStill,
} from './sendData';
import { isStandaloneInvoice } from './standaloneInvoice';
import { linkVisit } from './visitWrites';

/** Somebody else has changed the document, and the user chose not to overwrite it. */
export class OtherVersionKept extends Error {
  /** Whether the user goes back to their own version, to save it later. */
  keepsEdits: boolean;

  constructor(keepsEdits: boolean) {
    super(t('common.changedMeanwhile'));
    this.keepsEdits = keepsEdits;
  }
}

/**
 * Saves an invoice or a quote, and links the visit to it. Another call after any failure makes no second document. The
 * errors are in words for the user.
 */
export async function upsertInvoice(request: InvoiceSendRequest): Promise<SavedInvoice> {
  const { job, loaded, financials } = request;
  if (financials.total == null) throw new Error(t('invoiceWizard.noPriceSet'));
  const hasVisit = !isStandaloneInvoice(job);
  if (hasVisit && !(await sendWaitingTaps([job.id]))) throw new Error(t('common.connectionRetry'));

  const saved = await (loaded ? saveOver(loaded, request) : saveNew(request));
  if (hasVisit) await billVisit(request, saved.invoiceId);

  await forgetDraftId(request, saved.invoiceId);
  logger.logEvent('invoice_created', { jobId: job.id, invoiceId: saved.invoiceId });
  return saved;
}

const read = (id: string) => fetchInvoice(id).catch(rethrowWithText('invoiceWizard.failedToFetchInvoice'));

async function saveNew(request: InvoiceSendRequest): Promise<SavedInvoice> {
  const failed = rethrowWithText('invoiceWizard.failedToCreateInvoice');
  const id = await draftIdFor(request);
  try {
    return await insertDraft(id, request);
  } catch (failure) {
    if (messageOf(failure) === 'visit_billed_elsewhere') return saveOverOther(request);
    if (!isDuplicateKey(failure) || !failure.message.includes('invoices_pkey')) return failed(failure);
  }

  const landed = await read(id);
  // An earlier attempt has stored a document with this id. If there is no visit, the phone keeps the id for the same
  // client's next document. So a document that was already sent may be for other work.
  const isSameWork = isStandaloneInvoice(request.job) ? landed.status === 'draft' : landed.status !== 'void';
  if (isSameWork) return saveOver(landed, request);
  return insertDraft(await newDraftIdFor(request), request).catch(failed);
}

/** Saves over the invoice that another phone has made for the visit meanwhile. */
async function saveOverOther(request: InvoiceSendRequest): Promise<SavedInvoice> {
  const failed = rethrowWithText('invoiceWizard.failedToFetchInvoice');
  const other = await fetchInvoiceOfVisit(request.job.id).catch(failed);
  if (!other || other.status === 'void') throw new Error(t('phase3.bookingChanged'));
  // This is the note before the user's edits. So `saveOver` saves the note only if the user has edited it.
  const invoice_note = request.storedNote || null;
  // The user hasn't seen the other phone's items. With `items: null`, `saveOver` asks before it replaces them.
  return saveOver({ ...other, invoice_note, items: null, updated_at: '' }, request);
}

function insertDraft(id: string, request: InvoiceSendRequest): Promise<SavedInvoice> {
  const shareToken = makeShareToken();
  const insert = async (invoiceNumber: number) => {
    const row = { ...draftColumns(request), id, invoice_number: invoiceNumber, share_token: shareToken };
    const { job } = request;
    const invoiceDate = await (isStandaloneInvoice(job)
      ? insertInvoice(row)
      : insertInvoiceOfVisit(job.id, row));
    return { invoiceId: id, invoiceNumber, shareToken, invoiceDate, lastSentAt: null };
  };
  return withAuthRetry(() => withInvoiceNumber(request.userId, insert));
}

async function saveOver(loaded: Invoice, request: InvoiceSendRequest): Promise<SavedInvoice> {
  const isQuote = request.isQuote || loaded.type === 'quote';
  const closed = () =>
    new Error(t(isQuote ? 'quoteExpiry.acceptedWhileEditing' : 'invoiceWizard.justPaidOrCancelled'));
  const failed = rethrowWithText('invoiceWizard.failedToUpdateInvoice');
  const now = await read(loaded.id);
  if (now.status === 'processing' || now.processing_at) throw new Error(invoiceLockedEditMessage());
  if (now.accepted_at || !isOneOf(OPEN_INVOICE_STATUSES, now.status)) throw closed();

  const billed = itemAndMoneyColumns({ ...request, isQuote });
  const edit = {
    loaded,
    // The items are saved even if the user didn't edit them: the client must get what this user saw.
    changes: { ...billed, ...changesOf(detailColumns({ ...request, isQuote }), loaded) },
    together: [{ columns: Object.keys(billed) as (keyof typeof billed)[], show: summaryOf }],
    ms: STEP_MS,
  };
  const row = await withAuthRetry(() => saveEdit('invoices', { id: loaded.id }, edit)).catch((failure) => {
    if (messageOf(failure) === 'invoice_closed') throw closed();
    return failed(failure);
  });
  if (!row || Object.keys(changesOf(billed, row)).length) throw new OtherVersionKept(!row);

  const share_token = row.share_token || makeShareToken();
  const marks = changesOf({ status: statusAfterSave(row), share_token }, row);
  if (Object.keys(marks).length && !(await updateIfStill(row, marks).catch(failed))) throw closed();
  return {
    invoiceId: row.id,
    invoiceNumber: row.invoice_number,
    shareToken: share_token,
    invoiceDate: row.created_at,
    lastSentAt: row.last_sent_at,
  };
}

/** The invoice in short, such as "$75.00 · Mowing · Edges". */
const summaryOf = ({ total_amount, items }: Invoice): string =>
  [
    amountWithCents(total_amount ?? 0),
    ...invoiceItemsToLineItems(items).map(({ description }) => description),
  ].join(' · ');

async function billVisit({ job, items }: InvoiceSendRequest, invoiceId: string): Promise<void> {
  const link = linkVisit(job.id, invoiceId, visitColumns(job, items));
  if ((await link.catch(rethrowWithText('invoiceWizard.failedToLinkInvoiceToJob'))) === 'billed_elsewhere') {
    throw new Error(t('phase3.bookingChanged'));
  }

  const client = job.clients;
  if (client && !client.unit_billing && items.some(({ quantity }) => quantity != null)) {
    // If this fails, this client's next new lines just open without a quantity.
    await markClientUnitBilling(client.id).catch(() => {});
  }
}
