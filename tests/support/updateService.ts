import { act } from '@testing-library/react';
import { useSyncExternalStore } from 'react';
import { vi } from 'vitest';
import { updates } from '@/platform/updates';
import type { WaitingUpdate } from '@/platform/updates/types';

/** Plays a build on the channel "testing" that runs the update "old". */
export function playUpdateService() {
  let waiting: WaitingUpdate = { updateId: null, isRestarting: false };
  const listeners = new Set<() => void>();
  const subscribe = (listener: () => void) => {
    listeners.add(listener);
    return () => void listeners.delete(listener);
  };
  vi.spyOn(updates, 'useWaitingUpdate').mockImplementation(() =>
    useSyncExternalStore(subscribe, () => waiting),
  );
  Object.assign(updates.installed, { channel: 'testing', updateId: 'old' });

  return {
    reload: vi.spyOn(updates, 'reload').mockResolvedValue(),
    /** The update is on the phone, and waits for a restart. */
    download: (updateId: string) =>
      act(async () => {
        waiting = { ...waiting, updateId };
        for (const listener of listeners) listener();
      }),
  };
}
