import { getClient } from '@/core/backend/state';
import type { Insert } from '@/core/database';
import { buildSettings } from '@/core/buildSettings';

export const reportingApp = () => ({
  platform: buildSettings.reportedPlatform,
  app_version: buildSettings.appVersion() || 'unknown',
});

export const insertTicket = (ticket: Pick<Insert<'support_tickets'>, 'user_id' | 'type' | 'message'>) =>
  getClient()
    .from('support_tickets')
    .insert({ ...ticket, ...reportingApp() });
