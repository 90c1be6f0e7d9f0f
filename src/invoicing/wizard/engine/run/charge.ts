/*
 * Charges the saved invoice and turns whatever happens into a single `Attempt`, from which
 * `chargeStep` sets the row's mark and decides how the run continues. `attemptCharge` finds the
 * job to charge and checks its payment status first, `judge` sorts the answer of the charge, and
 * `afterFailure` handles what was thrown. A bare `ChargeOutcome` lets the caller go on to
 * finalise; a `RunEnd` ends the run here.
 */
import { humanizeDbError } from '@/core/dbErrors';
import { logger } from '@/core/logging/logger';
import { isOfflineFailure, messageOf } from '@/core/net';
import { t, type TextKey } from '@/i18n/messages';
import { insertCarrierJob } from '../../../charging/carrierJob';
import { chargeCard, ChargeRefusedError } from '../../../send/chargeCard';
import { isStandaloneInvoice } from '../../../send/standaloneInvoice';
import type { ChargeOutcome } from '../../../types';
import { fetchPaymentStatus, releaseInvoice } from '../wizardData';
import { closeAppendedVisit } from './followUp';
import type { Finished, Reporter, RunEnd, SavedRun } from './types';

/**
 * `error` stops the run and `end` finishes it. Either can come with a `charge`, which is then
 * still shown to the user.
 */
type Attempt =
  | { charge: ChargeOutcome }
  /** The invoice is already paid or being paid. */
  | { end: Finished; charge?: ChargeOutcome }
  | { error: string; charge?: ChargeOutcome };

/** Returns the charge if the run goes on, or else how the run ended. */
export async function chargeStep(run: SavedRun, { mark, show }: Reporter): Promise<ChargeOutcome | RunEnd> {
  mark('charge', 'active');
  // Everything thrown on the way lands in `afterFailure`, also a failed status read before the
  // card was touched.
  const attempt = await attemptCharge(run).catch((failure: unknown) => afterFailure(run, failure));
  show({ chargeResultState: attempt.charge ?? null });
  if ('error' in attempt) {
    mark('charge', 'failed', attempt.error);
    return { kind: 'stopped', run };
  }
  mark('charge', 'done');
  return 'end' in attempt ? attempt.end : attempt.charge;
}

async function attemptCharge(run: SavedRun): Promise<Attempt> {
  const { job, userId, financials } = run.request;
  const { invoiceId } = run.saved;
  let jobId = job.id;
  if (isStandaloneInvoice(job)) {
    if (!job.clients) return { error: t('invoiceWizard.chargeNoClientSelected') };
    try {
      const carrier = { user_id: userId, client_id: job.clients.id, invoice_id: invoiceId };
      // The charge works on a job id, so an invoice without a visit needs a job of its own before
      // the card is charged.
      jobId = await insertCarrierJob({ ...carrier, price: financials.total });
    } catch (failure) {
      logResult(run, 'insert_failed', { isStandalone: true });
      return { error: withWayOut('invoiceWizard.chargePrepareFailedDetail', humanizeDbError(failure)) };
    }
  }

  // Read the status now, because the visit may have been paid since the wizard loaded it.
  const status = await fetchPaymentStatus(jobId);
  if (status !== 'paid' && status !== 'processing') return judge(run, await chargeCard(jobId, invoiceId));

  logResult(run, `already_${status}`);
  // This end skips the finalise step, which would otherwise close the appended visit.
  await closeAppendedVisit(run);
  const message = t(
    status === 'paid' ? 'invoiceWizard.alreadyPaidBang' : 'invoiceWizard.paymentProcessingBang',
  );
  const chargedJob = status === 'paid' ? { ...job, payment_status: status } : undefined;
  return { end: { kind: 'finished', message, chargedJob } };
}

async function judge(run: SavedRun, charge: ChargeOutcome): Promise<Attempt> {
  const { paymentStatus, errorCode } = charge;
  if (errorCode === 'setup_required' || errorCode === 'legacy_authority_invalid') {
    logResult(run, 'setup_required', { errorCode });
    return { charge, error: t('invoiceWizard.setupRequiredMessage') };
  }
  if (errorCode === 'authentication_required') {
    logResult(run, 'auth_required');
    return { charge, error: t('invoiceWizard.authRequiredMessage') };
  }
  if (errorCode === 'race_condition') {
    logResult(run, 'race');
    const message = t('invoiceWizard.paymentCurrentlyProcessing');
    return { charge, end: { kind: 'finished', message, chargedJob: run.request.job, tellsSent: true } };
  }
  if (paymentStatus === 'failed') {
    logResult(run, 'declined');
    // The card was declined, so no payment is pending and the invoice can be released for sending.
    await releaseInvoice(run.saved.invoiceId);
    return { charge, error: withWayOut('invoiceWizard.paymentDeclinedDetail') };
  }
  logResult(run, paymentStatus);
  // An unconfirmed charge keeps its outcome but stops the run, so that it is not finalised as
  // paid.
  if (paymentStatus !== 'unconfirmed') return { charge };
  return { charge, error: `${t('client.revertCheckFailedTitle')}\n${t('invoices.chargeUnconfirmed')}` };
}

async function afterFailure(run: SavedRun, failure: unknown): Promise<Attempt> {
  // Masks numbers before logging: "Limit $1,250.00 exceeded" becomes "Limit # exceeded".
  const withoutAmounts = messageOf(failure).replace(/\$?\d[\d,.]*/g, '#');
  logResult(run, 'exception', { errorCode: withoutAmounts.slice(0, 60) });
  const isRefusal = failure instanceof ChargeRefusedError;
  // Only a refusal rules out a payment. After any other failure the card may have been charged, so
  // the invoice stays as it is.
  if (isRefusal) await releaseInvoice(run.saved.invoiceId);
  const reason =
    !isRefusal && isOfflineFailure(failure) ? t('invoiceWizard.paymentFailedNetwork') : messageOf(failure);
  return { error: withWayOut('invoiceWizard.chargeExceptionDetail', reason) };
}

/** The text of `key` has its own full stop after the reason. */
const withWayOut = (key: TextKey, reason = ''): string =>
  t(key, { message: reason.replace(/\.$/, ''), button: t('invoiceWizard.sendInsteadButton') });

const logResult = ({ saved }: SavedRun, outcome: string, details?: object): void =>
  logger.logEvent('invoice_charge_result', { invoiceId: saved.invoiceId, outcome, ...details });
