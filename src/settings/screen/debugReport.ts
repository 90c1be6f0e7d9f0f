import { getClient } from '@/core/backend/state';
import { confirmDialog, toast, toastError } from '@/core/dialogs';
import { getCachedBusinessId } from '@/core/identity';
import { LogExporter } from '@/core/logging/exporter';
import { withTimeout } from '@/core/net';
import { settings } from '@/core/settings';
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
  // The log says all by itself: the ticket only lists it.
  await addTicket().catch(() => {});
  const { success } = await LogExporter.exportToSlack(MESSAGE);
  if (success) toast(t('settings.reportSent'));
  else toastError(t('settings.uploadFailedRetry'));
}

async function addTicket(): Promise<void> {
  const businessId = getCachedBusinessId();
  if (!businessId) return;
  const ticket = {
    user_id: businessId,
    type: 'debug_log',
    message: MESSAGE,
    platform: 'android',
    app_version: settings.appVersion() || 'unknown',
  } as const;
  await withTimeout(getClient().from('support_tickets').insert(ticket));
}
