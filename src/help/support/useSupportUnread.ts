import { useEffect, useRef, useState } from 'react';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { getCachedUserId } from '@/core/identity';
import { onAppStateChange } from '@/platform/appState';
import { identityKey } from '../identityKey';
import { shouldCheckSupport } from './marks';
import { fetchSupportUnread } from './supportData';

const NOBODY = { owner: '', count: 0 };

/** The replies of our support people that the member hasn't read. Counted again when the app is opened. */
export function useSupportUnread(isSignedInAndSetUp: boolean) {
  const [unread, setUnread] = useState(NOBODY);
  const isChecking = useRef(false);
  const timesRead = useRef(0);
  const identity = identityKey();

  const refreshSupportUnread = useStableCallback(async (): Promise<void> => {
    if (isChecking.current) return;
    const owner = identityKey();
    if (!isSignedInAndSetUp || !getCachedUserId()) return setUnread(NOBODY);
    isChecking.current = true;
    try {
      if (await shouldCheckSupport()) {
        const readBefore = timesRead.current;
        const count = await fetchSupportUnread();
        // If the member has opened the conversation meanwhile, the counted replies are no longer unread.
        if (identityKey() === owner && timesRead.current === readBefore) setUnread({ owner, count });
      }
    } catch {
      // The count stays until the next check.
    }
    isChecking.current = false;
    // If another member has signed in meanwhile, their own check was skipped, as this one was still running.
    if (identityKey() !== owner) setTimeout(() => void refreshSupportUnread(), 0);
  });

  useEffect(() => void refreshSupportUnread(), [identity, isSignedInAndSetUp, refreshSupportUnread]);
  useEffect(
    () => onAppStateChange((state) => state === 'active' && void refreshSupportUnread()),
    [refreshSupportUnread],
  );

  return {
    supportUnread: unread.owner === identity ? unread.count : 0,
    refreshSupportUnread,
    clearSupportUnread: useStableCallback(() => {
      timesRead.current += 1;
      setUnread(NOBODY);
    }),
  };
}
