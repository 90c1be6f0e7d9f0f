import { findBackendClient, getClient } from '@/core/backend/state';
import { authEvents, refreshSessionState } from '@/core/session';

export const startRenewingSession = () => void findBackendClient()?.auth.startAutoRefresh();
export const stopRenewingSession = () => void findBackendClient()?.auth.stopAutoRefresh();

/** Signs out on this device only. */
export const dropSession = () => getClient().auth.signOut({ scope: 'local' });

/** Also makes the root load the user's role again, or sign the user out if their account was deleted. */
export async function renewSession(): Promise<void> {
  if ((await refreshSessionState()) === 'invalid') authEvents._emit();
}
