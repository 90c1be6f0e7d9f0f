import { sendsEmail } from '../../../delivery/clientChannels';
import { getRegionalUrl } from '@/core/backend/state';
import { humanizeDbError } from '@/core/dbErrors';
import { confirmDialog, toastError } from '@/core/dialogs';
import { pause } from '@/core/net';
import { t } from '@/i18n/messages';
import { sendWaitingTaps } from '@/jobs/writes/writeOnline';
import { buildInvoiceViewUrl, buildPdfInvoiceUrl } from '@/app/site/invoiceLinks';
import { fetchBusinessId } from '@/core/session';
import { openInvoicePdf } from '../../../invoicePdf';
import { draftIdFor } from '../../../send/draftIds';
import { finalizeInvoice } from '../../../send/finalizeInvoice';
import { generateLinks } from '../../../send/generateLinks';
import { isStandaloneInvoice } from '../../../send/standaloneInvoice';
import { OtherVersionKept, upsertInvoice } from '../../../send/upsertInvoice';
import { isSendChannel, type SendChannel } from '../../../sendChannels';
import { isFreeToInvoice } from '../loadWizard';
import type { WizardJob } from '../types';
import { fetchJob } from '../wizardData';
import { chargeStep } from './charge';
import { deliver } from './deliver';
import { closeAppendedVisit } from './followUp';
import { nounOf, savesOnly, subStepsFor } from './subSteps';
import type { Finished, Reporter, RunEnd, RunInput, SavedRun } from './types';

/** Long enough to see that the retried row has turned green. */
const AFTER_RETRY_MS = 800;

/** Saves the document, then charges or sends it if that was chosen. Never throws. */
export async function runWizard(input: RunInput, report: Reporter): Promise<RunEnd> {
  const userId = await prepare(input);
  if (!userId) return unreachable();
  const { delivery } = input;
  report.show({ subSteps: subStepsFor(delivery, input.request.isQuote) });

  const run = await save(input, userId, report);
  if ('kind' in run) return run;
  if (isSendChannel(delivery) && wasSentMeanwhile(run) && !(await confirmResend())) {
    return { kind: 'overtaken', keepsEdits: false };
  }
  if (delivery !== 'charge') return finish(run, report);

  const charge = await chargeStep(run, report);
  return 'kind' in charge ? charge : finish({ ...run, charge }, report);
}

/** Sends the saved invoice after its charge has failed. */
export async function sendInstead(
  stopped: SavedRun,
  delivery: SendChannel,
  report: Reporter,
): Promise<RunEnd> {
  if (!(await prepare(stopped))) return unreachable();
  const end = await finish({ ...stopped, delivery, charge: undefined }, report);
  // With `tellsSent`, the home screen closes the wizard at once. After a text message or a link, the wizard must stay
  // open, to say what is left to do.
  return end.kind === 'finished' ? { ...end, tellsSent: delivery === 'email' } : end;
}

/** A retry delivers nothing, so its message never says that the client has the document. */
export async function retryFinalize(run: SavedRun, report: Reporter): Promise<RunEnd> {
  if (!(await prepare(run))) return unreachable();
  if (!(await finalize(run, report))) return { kind: 'stopped', run };
  await pause(AFTER_RETRY_MS);
  if (!isSendChannel(run.delivery)) return run.charge ? chargedEnd(run) : savedEnd(run);
  const key = sendsEmail(run.delivery)
    ? 'invoiceWizard.emailFailedAfterSave'
    : 'invoiceWizard.nounShareReady';
  return { kind: 'finished', message: t(key, { noun: nounOf(run.request.isQuote) }) };
}

const unreachable = (): RunEnd => ({ kind: 'unsaved', message: t('common.connectionRetry') });

/**
 * Returns the business's id, or null if the run can't start. First sends the queued changes of the visits that are on
 * the document. If they were sent after the run's own writes, they would be dropped as conflicts.
 */
async function prepare({ request: { job }, appendTarget }: RunInput): Promise<string | null> {
  const visitIds = [
    ...(isStandaloneInvoice(job) ? [] : [job.id]),
    ...(appendTarget ? [appendTarget.followUp.id] : []),
  ];
  try {
    const [businessId, areSent] = await Promise.all([fetchBusinessId(), sendWaitingTaps(visitIds)]);
    return areSent ? businessId : null;
  } catch {
    return null;
  }
}

async function save(input: RunInput, userId: string, { mark, show }: Reporter): Promise<SavedRun | RunEnd> {
  const request = { ...input.request, userId };
  mark('upsert', 'active');
  try {
    await checkMatchedVisit(request);
    const saved = await upsertInvoice(request);
    const links = { payUrl: '', setupUrl: '', viewUrl: buildInvoiceViewUrl(saved.shareToken) ?? '' };
    const run = { ...input, request, saved, links };
    show({
      invoiceIdState: saved.invoiceId,
      linksResultState: links,
      pdfUrlState: pdfUrlOf(run),
      isDraftResult: savesOnly(input.delivery),
    });
    mark('upsert', 'done');
    return run;
  } catch (failure) {
    if (failure instanceof OtherVersionKept) return { kind: 'overtaken', keepsEdits: failure.keepsEdits };
    return { kind: 'unsaved', message: humanizeDbError(failure) };
  }
}

/** Whether the document was sent since this phone loaded it. */
const wasSentMeanwhile = ({ request, saved }: SavedRun): boolean =>
  !!saved.lastSentAt && saved.lastSentAt !== request.loaded?.last_sent_at;

const confirmResend = () =>
  confirmDialog({
    title: t('invoiceWizard.sentMeanwhile'),
    confirmText: t('common.resend'),
  });

/** Throws if the visit that the user chose for this invoice can no longer be invoiced. */
async function checkMatchedVisit(request: SavedRun['request']): Promise<void> {
  const { id, client_id, _visitMatchConfirmed }: WizardJob = request.job;
  if (!_visitMatchConfirmed) return;
  const visit = await fetchJob(id);
  // An earlier attempt that stopped halfway may have linked the visit to this very invoice.
  const isOurs = visit.invoice_id !== null && visit.invoice_id === (await draftIdFor(request));
  if (!isFreeToInvoice(isOurs ? { ...visit, invoice_id: null } : visit, client_id)) {
    throw new Error(t('invoiceWizard.visitChangedBeforeConfirmation'));
  }
}

async function finish(savedRun: SavedRun, report: Reporter): Promise<RunEnd> {
  const run = await withPayLinks(savedRun, report);
  if (!(await finalize(run, report))) return { kind: 'stopped', run };
  if (isSendChannel(run.delivery)) return deliver(run, run.delivery, report);
  return run.charge ? chargedEnd(run) : savedEnd(run);
}

async function withPayLinks(run: SavedRun, { mark, show }: Reporter): Promise<SavedRun> {
  let { links } = run;
  if (run.canUseStripe && !run.charge) {
    mark('links', 'active');
    const { invoiceId, shareToken } = run.saved;
    // If this fails, the link to the document still works.
    links = await generateLinks(invoiceId, shareToken, run.request.job.clients).catch(() => run.links);
    show({ linksResultState: links });
  }
  mark('links', 'done');
  return { ...run, links };
}

async function finalize(run: SavedRun, { mark }: Reporter): Promise<boolean> {
  mark('finalize', 'active');
  try {
    await finalizeInvoice(run.request, run.saved.invoiceId, run.delivery, run.charge);
  } catch (failure) {
    mark('finalize', 'failed', humanizeDbError(failure));
    return false;
  }
  mark('finalize', 'done');
  await closeAppendedVisit(run);
  return true;
}

function chargedEnd({ request: { job }, charge }: SavedRun): Finished {
  if (charge?.paymentStatus === 'processing') {
    const message = t('invoiceWizard.paymentProcessingBang');
    return { kind: 'finished', message, chargedJob: { ...job, payment_status: 'processing' } };
  }
  const chargedJob = { ...job, payment_status: 'paid', paid_at: new Date().toISOString() } as const;
  return { kind: 'finished', message: t('invoiceWizard.paymentChargedBang'), chargedJob };
}

function savedEnd(run: SavedRun): Finished {
  const { job, isQuote } = run.request;
  const pdfUrl = pdfUrlOf(run);
  if (run.delivery === 'download_pdf' && pdfUrl) {
    const failedKey = isQuote ? 'invoiceWizard.pdfOpenFailedQuote' : 'invoiceWizard.pdfOpenFailedInvoice';
    openInvoicePdf(pdfUrl).catch(() => toastError(t(failedKey)));
  }
  const key =
    job.payment_status === 'invoiced' ? 'invoiceWizard.nounUpdated' : 'invoiceWizard.nounSavedNotSent';
  return { kind: 'finished', message: t(key, { noun: nounOf(isQuote) }) };
}

const pdfUrlOf = ({ saved }: SavedRun) => buildPdfInvoiceUrl(saved.shareToken, getRegionalUrl());
