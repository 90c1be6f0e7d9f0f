import { readAccessToken } from '@/core/backend/directCall';
import { confirmDialog } from '@/core/dialogs';
import { piecesOf } from '@/core/piecesOf';
import { t } from '@/i18n/messages';
import { isStillSignedIn, signedInMember } from '@/jobs/writes/member';
import { chargeRefusalText } from '@/invoicing/charging/chargeRefusals';
import type { JobWithUnsentInvoice } from '../../../supabase/functions/_shared/billing/wire';
import { MOST_IN_BATCH } from '../../../supabase/functions/_shared/mail/wire';
import { type BatchReply, requestBatch } from './batchData';

interface BatchResult {
  /** How many jobs are known to be billed, not counting `unsent` */
  count: number;
  /** Jobs whose invoices were written, but must be sent by the user. */
  unsent: JobWithUnsentInvoice[];
  notice: string | null;
}

/** Charges or invoices finished jobs. The backend bills each of them once, however often it is asked. */
export async function billJobs(jobIds: string[], isCharge: boolean): Promise<BatchResult> {
  const member = signedInMember();
  const token = await readAccessToken();
  let acceptsNoRail = false;
  const send = async (ids: string[]): Promise<BatchReply> =>
    isStillSignedIn(member)
      ? requestBatch(token, {
          jobIds: ids,
          skipEmail: false,
          forceInvoice: !isCharge,
          acknowledgeNoPaymentRail: acceptsNoRail,
          followDelivery: true,
        })
      : { outcome: 'unsent' };

  let sent = 0;
  const unsent: JobWithUnsentInvoice[] = [];
  const onlySome = () => t('dayClosure.processingIssue', { queued: sent, total: jobIds.length });
  const failures: BatchReply[] = [];
  for (const ids of piecesOf(jobIds, MOST_IN_BATCH)) {
    let reply = await send(ids);
    if (!acceptsNoRail && reply.outcome === 'refused' && reply.code === 'payment_setup_required') {
      if (!(await confirmNoRail())) return { count: sent, unsent, notice: null };
      acceptsNoRail = true;
      reply = await send(ids);
    }
    if (reply.outcome === 'taken') {
      sent += reply.billed;
      unsent.push(...reply.unsent);
    } else failures.push(reply);
  }
  if (!failures.length) {
    // Some jobs may be in neither number: a colleague may have reopened or settled them meanwhile.
    const isAll = sent + unsent.length >= jobIds.length;
    return { count: sent, unsent, notice: isAll ? null : onlySome() };
  }
  const notice = sent ? (refusalIn(failures) ?? onlySome()) : whyNothingWent(failures);
  return { count: sent, unsent, notice };
}

/** Asks whether to send invoices that don't say how to pay. */
const confirmNoRail = () =>
  confirmDialog({
    title: t('invoiceWizard.noRailTitle'),
    message: t('invoiceWizard.noRailBody'),
    confirmText: t('invoiceWizard.noRailContinue'),
  });

/** The first refusal that has words for the user. */
function refusalIn(failures: BatchReply[]): string | undefined {
  return failures
    .map((reply) => {
      if (reply.outcome !== 'refused') return '';
      const { code, text } = reply;
      if (code === 'property_delivery_manual_required') return t('dayClosure.propertyDeliveryManualRequired');
      return text && chargeRefusalText({ outcome: 'refused', code, text });
    })
    .find(Boolean);
}

function whyNothingWent(failures: BatchReply[]): string {
  const has = (wanted: BatchReply['outcome']) => failures.some(({ outcome }) => outcome === wanted);
  // Without a clear answer, the jobs may have been billed. So this text asks the user to check.
  if (has('lost')) return t('dayClosure.invoiceAllFailed');
  return refusalIn(failures) ?? t(has('unsent') ? 'common.connectionRetry' : 'dayClosure.nothingWasSent');
}
