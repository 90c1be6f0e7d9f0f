import { useEffect, useState } from 'react';
import { sitePage } from '@/platform/sitePage';
import { endSiteSession, readSiteSession } from './siteSession';

/** `session` is undefined until it was read, and null if nobody is signed in. */
export function useSiteSession() {
  const [session, setSession] = useState<string | null>();

  useEffect(() => {
    // If no stored session is found, this page keeps the one it has.
    const read = () =>
      readSiteSession()
        .catch(() => null)
        .then((stored) => setSession((current) => stored ?? current ?? null));
    void read();
    // The user may have signed in in another tab, by a mailed link.
    return sitePage.onReturn(() => void read());
  }, []);

  function end(ended: string): void {
    setSession((current) => (current === ended ? null : current));
    void endSiteSession(ended);
  }

  return { session, begin: setSession, end };
}
