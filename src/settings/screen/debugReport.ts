import { confirmDialog, toast, toastError } from '@/core/dialogs';
import { getCachedBusinessId } from '@/core/identity';
import { LogExporter } from '@/core/logging/exporter';
import { withTimeout } from '@/core/net';
import { insertTicket } from '@/help/feedback/ticketData';
import { t } from '@/i18n/messages';

const MESSAGE = 'Manual debug report from Settings';

export const askToSendReport = (): Promise<boolean> =>
  confirmDialog({
    title: t('settings.sendDebugReportTitle'),
    message: t('settings.sendDebugReportBody'),
    confirmText: t('settings.sendToTeam'),
  });

/** Sends our team the phone's log, and says how it went. */
export async function sendDebugReport(): Promise<void> {
  // The ticket only announces the log, which is sent without it too.
  await addTicket().catch(() => {});
  const { success } = await LogExporter.exportToSlack(MESSAGE);
  if (success) toast(t('settings.reportSent'));
  else toastError(t('settings.uploadFailedRetry'));
}

async function addTicket(): Promise<void> {
  const businessId = getCachedBusinessId();
  if (!businessId) return;
  await withTimeout(insertTicket({ user_id: businessId, type: 'debug_log', message: MESSAGE }));
}
