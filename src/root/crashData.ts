import { getClient } from '@/core/backend/state';
import { getCachedUserId } from '@/core/identity';
import { reportAccessToken } from '@/core/logging/crash';
import { buildSettings } from '@/core/buildSettings';

export async function reportCrash(message: string, componentStack?: string | null): Promise<void> {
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
          platform: buildSettings.reportedPlatform,
          component_stack: componentStack?.trim().split('\n').slice(0, 5).join('\n') || 'No stack',
        },
      },
    });
  } catch {
    // The crash is in the log already.
  }
}
