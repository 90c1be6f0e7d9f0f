import { useEffect, useState } from 'react';
import { sitePage } from '@/platform/sitePage';
import { endSiteSession, readSiteSession } from './siteSession';

/** Undefined until the device has answered, and null where nobody is signed in. */
export function useSiteSession() {
  const [session, setSession] = useState<string | null>();

  useEffect(() => {
    // Without an answer from the device, this page's own session goes on.
    const read = () =>
      readSiteSession()
        .catch(() => null)
        .then((stored) => setSession((current) => stored ?? current ?? null));
    void read();
    // A mailed link opens in another tab.
    return sitePage.onReturn(() => void read());
  }, []);

  function end(ended: string): void {
    setSession((current) => (current === ended ? null : current));
    void endSiteSession(ended);
  }

  return { session, begin: setSession, end };
}
