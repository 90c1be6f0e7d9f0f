import { loadPropertyBillingStrict, type PropertyBilling } from '@/clients/properties/propertyBilling';
import type { Row } from '@/core/database';
import { currentBusinessId, getCachedBusinessId } from '@/core/identity';
import { fetchSignedInUser } from '@/core/session';
import { isOneOf, SETTLED_STATES } from '@/core/states';
import { sendWaitingTaps } from '@/jobs/writes/writeOnline';
import { type ChannelHints, loadChannelHints } from '../../channelData';
import type { LineItem } from '../../lines/lineItems';
import { isStandaloneInvoice } from '../../send/standaloneInvoice';
import type { WizardMode } from '../entry';
import { appendFallbackReasonFor, followUpLines, isAlreadyAppended } from './append';
import type { Invoice } from '../../types';
import type { AppendTarget, SavedPaymentMethod, WizardClient, WizardJob } from './types';
import { fetchAppendInvoice, fetchAuthority, fetchJob, fetchMainJob, fetchSavedInvoice } from './wizardData';

interface BilledWork {
  job: WizardJob;
  appendTarget?: AppendTarget;
  /** The lines of the follow-up visit in `appendTarget`. */
  extraLines?: LineItem[];
  appendFallbackReason?: string;
}

interface ClientFacts {
  authority: SavedPaymentMethod | null;
  hints: ChannelHints | null;
}

export interface WizardRows extends BilledWork, ClientFacts {
  saved: Invoice | null;
  propertyBilling: PropertyBilling | null;
}

interface AlreadyAppended {
  appendAlreadyDone: { invoiceNumber: number | null };
}

/**
 * Reads the rows that the wizard shows. To save time, reads the job at the same time as the client's data and the
 * invoice that `record` names. If the job turns out to have another client or invoice, reads that one afterwards.
 */
export async function loadWizard(record: WizardJob, mode: WizardMode): Promise<WizardRows | AlreadyAppended> {
  const client = record.client ?? record.clients ?? null;
  const namedClientId = client?.id ?? record.client_id ?? record.clientId;
  const namedInvoiceId = record.invoice_id;
  const [work, namedFacts, namedInvoice] = await Promise.all([
    isStandaloneInvoice(record)
      ? { job: { ...record, clients: client } }
      : loadWork(record, namedClientId, mode),
    loadClientFacts(namedClientId, isStandaloneInvoice(record) ? client : null),
    // If this read fails, it is repeated below, unless the job has another invoice by now.
    namedInvoiceId ? fetchSavedInvoice(namedInvoiceId).catch(() => null) : null,
    fetchSignedInUser(), // throws when nobody is signed in any more
  ]);
  if ('appendAlreadyDone' in work) return work;

  const { clients, invoice_id, property_id } = work.job;
  const known = invoice_id === namedInvoiceId ? namedInvoice : null;
  const [facts, saved, propertyBilling] = await Promise.all([
    clients?.id === namedClientId ? namedFacts : loadClientFacts(clients?.id, clients),
    invoice_id ? (known ?? fetchSavedInvoice(invoice_id)) : null,
    loadPropertyBillingStrict(property_id),
  ]);
  // Another phone may have voided the invoice just after the visit was read.
  if (saved?.status === 'void' && !isStandaloneInvoice(record)) {
    return { ...work, ...facts, job: { ...work.job, invoice_id: null }, saved: null, propertyBilling };
  }
  return { ...work, ...facts, saved, propertyBilling };
}

async function loadClientFacts(clientId?: string | null, atHand?: WizardClient | null): Promise<ClientFacts> {
  if (!clientId) return { authority: null, hints: null };
  const businessId = currentBusinessId();
  const [authority, hints] = await Promise.all([
    fetchAuthority(businessId, clientId),
    loadChannelHints(clientId, atHand),
  ]);
  return { authority, hints };
}

async function loadWork(
  record: WizardJob,
  clientId: string | null | undefined,
  mode: WizardMode,
): Promise<BilledWork | AlreadyAppended> {
  // On a weak signal, a new price may still wait on the phone, where the visit's card already shows it.
  await sendWaitingTaps([record.id]);
  const job = await fetchJob(record.id);
  if (record._visitMatchConfirmed) {
    if (!isFreeToInvoice(job, clientId)) throw new Error('The chosen visit can no longer be invoiced');
    return { job: { ...job, _visitMatchConfirmed: true } };
  }
  const targetId = job.bill_to_invoice_id;
  // A deleted or paid job isn't added to the target invoice. The backend also refuses a new invoice for it.
  const isOver = job.archived || isOneOf(SETTLED_STATES, job.payment_status);
  if (!targetId || isOver || job.invoice_id || (mode !== 'send' && mode !== 'charge')) return { job };

  const [invoice, mainJob] = await Promise.all([fetchAppendInvoice(targetId), fetchMainJob(targetId)]);
  const invoiceNumber = invoice?.invoice_number ?? null;
  if (invoice && isAlreadyAppended(invoice, job.id)) return { appendAlreadyDone: { invoiceNumber } };
  const reason = appendFallbackReasonFor(invoice, mainJob, job);
  if (reason || !mainJob) return { job, appendFallbackReason: reason ?? undefined };
  const appendTarget = { invoiceId: targetId, invoiceNumber, followUp: job };
  return { job: mainJob, appendTarget, extraLines: followUpLines(job) };
}

export const isFreeToInvoice = (visit: Row<'jobs'>, clientId: string | null | undefined): boolean =>
  visit.user_id === getCachedBusinessId() &&
  visit.client_id === clientId &&
  !visit.invoice_id &&
  !visit.bill_to_invoice_id &&
  !visit.seasonal_plan_id &&
  visit.payment_status === 'unpaid' &&
  (visit.status === 'pending' || visit.status === 'completed');
