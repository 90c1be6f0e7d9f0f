import { findBackendClient, getClient } from '@/core/backend/state';

export const startRenewingSession = () => void findBackendClient()?.auth.startAutoRefresh();
export const stopRenewingSession = () => void findBackendClient()?.auth.stopAutoRefresh();

/** Signs out on this device only. */
export const dropSession = () => getClient().auth.signOut({ scope: 'local' });

/** Also makes the root load the user's role again. */
export const renewSession = () => getClient().auth.refreshSession();
