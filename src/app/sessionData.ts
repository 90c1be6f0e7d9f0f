import { findBackendClient, getClient } from '@/core/backend/state';

export const startRefreshing = () => void findBackendClient()?.auth.startAutoRefresh();
export const stopRefreshing = () => void findBackendClient()?.auth.stopAutoRefresh();

/** Signs out on this device only. */
export const dropSession = () => getClient().auth.signOut({ scope: 'local' });

/** Also makes the root load the user's role again. */
export const renewSession = () => getClient().auth.refreshSession();
