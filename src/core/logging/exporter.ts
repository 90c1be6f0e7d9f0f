import { Dimensions } from 'react-native';
import { toast } from '@/core/dialogs';
import { getClient } from '@/core/backend/state';
import { getCachedBusinessId, getCachedRole, getCachedUserId } from '@/core/identity';
import { buildSettings } from '@/core/buildSettings';
import { t } from '@/i18n/messages';
import { osVersion } from '@/platform/device';
import { files } from '@/platform/files';
import { network } from '@/platform/network';
import { shareFile } from '@/platform/share';
import { getBreadcrumbs } from './breadcrumbs';
import { reportAccessToken } from './crash';
import { DebugLogStore } from './debugLogStore';
import { logger } from './logger';

export type ReportResult = { success: true } | { success: false; error: unknown };

/** Exports the phone's diagnostics: as a file that the user shares, or as a report to the backend. */
export const LogExporter = {
  async exportLogs(): Promise<void> {
    logger.logEvent('user_action', { action: 'export_logs_started' });
    try {
      const records = await DebugLogStore.getAll();
      const header = {
        exportTime: new Date().toISOString(),
        installId: logger.getInstallId(),
        sessionId: logger.getSessionId(),
        platform: 'react-native',
      };
      const time = new Date().toISOString().replace(/[:.]/g, '-');
      const path = `cache/tavrel_debug_${time}.jsonl` as const;
      await files.write(path, `${JSON.stringify(header)}\n${records}`);
      const answer = await shareFile(path, {
        title: t('settings.shareDebugLogTitle'),
        mimeType: 'text/plain',
        uti: 'public.plain-text',
      });
      if (answer === 'unavailable') {
        console.warn('Sharing not available on this device');
        toast(t('alerts.sharingUnavailable'));
      }
    } catch (error) {
      console.error('Export failed', error);
      logger.logError('export_failed', (error as Error).message);
    }
  },

  /** The caller tells the user how it went. */
  async sendReport(context = 'User requested debug report'): Promise<ReportResult> {
    try {
      const logs = await DebugLogStore.getAll(7);
      const state = await network.read().catch(() => undefined);
      const { width, height } = Dimensions.get('window');
      const client = getClient();
      const token = await reportAccessToken(() => client.auth.getSession());
      if (!token) throw new Error('Session unavailable');
      const { error } = await client.functions.invoke('send-debug-report', {
        headers: { Authorization: `Bearer ${token}` },
        body: {
          logs,
          install_id: logger.getInstallId(),
          session_id: logger.getSessionId(),
          context,
          platform: buildSettings.reportedPlatform,
          app_version: buildSettings.appVersion(),
          user_id: getCachedUserId() ?? undefined,
          breadcrumbs: getBreadcrumbs(),
          device: {
            os: buildSettings.reportedPlatform,
            osVersion: osVersion(),
            screen: `${width}x${height}`,
          },
          network: { isConnected: state?.isConnected, type: state?.type },
          role: getCachedRole() ?? undefined,
          business_id: getCachedBusinessId() ?? undefined,
        },
      });
      if (error) throw error;
      return { success: true };
    } catch (error) {
      console.error('Debug report send failed', error);
      return { success: false, error };
    }
  },

  exportToSlack: (context?: string): Promise<ReportResult> => LogExporter.sendReport(context),
};
