import { findBackendClient, getClient } from '@/core/backend/state';

export const startRefreshing = () => void findBackendClient()?.auth.startAutoRefresh();
export const stopRefreshing = () => void findBackendClient()?.auth.stopAutoRefresh();

/** Signs out this device alone. */
export const dropSession = () => getClient().auth.signOut({ scope: 'local' });

/** After it, the root asks again who the user is. */
export const renewSession = () => getClient().auth.refreshSession();
