import type { Network, NetworkState } from './types';

const present = (): NetworkState => ({
  isConnected: navigator.onLine,
  isInternetReachable: navigator.onLine,
  type: navigator.onLine ? 'unknown' : 'none',
});

export const network: Network = {
  read: async () => present(),
  subscribe(listener) {
    const tell = () => listener(present());
    window.addEventListener('online', tell);
    window.addEventListener('offline', tell);
    tell();
    return () => {
      window.removeEventListener('online', tell);
      window.removeEventListener('offline', tell);
    };
  },
};
