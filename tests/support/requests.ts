import { setTimeout as sleep } from 'node:timers/promises';
import { act } from '@testing-library/react';
import type { Backend } from '../../local/backend.ts';

/** Waits until a screen sends no more requests. Returns them all except the app's log, which is sent at any time. */
export async function settledRequests({ faults }: Backend) {
  const asked = () => faults.requests({ path: /^(?!.*log-events)/ });
  let seen = -1;
  // Looks often and briefly: in between, the app draws what has come, and may ask for more.
  for (let quiet = 0; quiet < 10; quiet++) {
    await act(() => sleep(50));
    if (asked().length !== seen || asked().some(({ status }) => !status)) quiet = 0;
    seen = asked().length;
  }
  return asked();
}
