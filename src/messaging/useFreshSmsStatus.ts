import { useEffect, useState } from 'react';
import { onAppStateChange } from '@/platform/appState';
import { fetchServerSmsStatus, useServerSmsStatus, useServerSmsUnavailable } from './serverSms';

/** The business's texting status, reloaded at each return to the app. */
export function useFreshSmsStatus() {
  const status = useServerSmsStatus(true);
  const unavailable = useServerSmsUnavailable();
  const [isLoaded, setIsLoaded] = useState(false);

  useEffect(() => {
    void fetchServerSmsStatus().then(() => setIsLoaded(true));
    // Credits may have been bought in the browser meanwhile.
    return onAppStateChange((state) => {
      if (state === 'active') void fetchServerSmsStatus(true);
    });
  }, []);

  async function retry(): Promise<void> {
    setIsLoaded(false);
    await fetchServerSmsStatus(true);
    setIsLoaded(true);
  }

  return { status, unavailable, isLoaded, retry: () => void retry() };
}
