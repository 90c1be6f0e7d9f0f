import { getClient } from '@/core/backend/state';
import { getCachedUserId } from '@/core/identity';
import { reportAccessToken } from '@/core/logging/crash';
import { settings } from '@/core/settings';

export async function tellTeam(message: string, componentStack?: string | null): Promise<void> {
  try {
    const client = getClient();
    const token = await reportAccessToken(() => client.auth.getSession());
    if (!token) return;
    await client.functions.invoke('slack-notify', {
      headers: { Authorization: `Bearer ${token}` },
      body: {
        category: 'crash',
        text: `\`${message.slice(0, 2000)}\``,
        user_id: getCachedUserId() ?? undefined,
        metadata: {
          platform: settings.reportedPlatform,
          component_stack: componentStack?.trim().split('\n').slice(0, 5).join('\n') || 'No stack',
        },
      },
    });
  } catch {
    // The crash is in the log already.
  }
}
