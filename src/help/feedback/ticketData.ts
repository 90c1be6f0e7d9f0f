import { getClient } from '@/core/backend/state';
import type { Insert } from '@/core/database';
import { settings } from '@/core/settings';

export const reportingApp = () => ({
  platform: settings.reportedPlatform,
  app_version: settings.appVersion() || 'unknown',
});

export const insertTicket = (ticket: Pick<Insert<'support_tickets'>, 'user_id' | 'type' | 'message'>) =>
  getClient()
    .from('support_tickets')
    .insert({ ...ticket, ...reportingApp() });
