import { findBackendClient, getClient } from '@/core/backend/state';

export const startRefreshing = () => void findBackendClient()?.auth.startAutoRefresh();
export const stopRefreshing = () => void findBackendClient()?.auth.stopAutoRefresh();

/** Signs out this device alone. */
export const dropSession = () => getClient().auth.signOut({ scope: 'local' });

/** The root then reads again who the user is. */
export const renewSession = () => getClient().auth.refreshSession();
