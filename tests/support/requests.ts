import { setTimeout as sleep } from 'node:timers/promises';
import { act } from '@testing-library/react';
import type { Backend } from '../../local/backend.ts';

/** All requests of a screen, once it asks no more. Without the app's log, which is sent by the clock. */
export async function settledRequests({ faults }: Backend) {
  const asked = () => faults.requests({ path: /^(?!.*log-events)/ });
  let seen = -1;
  // Many short looks in place of a long one: between two, the app draws what has come, and may ask for more.
  for (let quiet = 0; quiet < 10; quiet++) {
    await act(() => sleep(50));
    if (asked().length !== seen || asked().some(({ status }) => !status)) quiet = 0;
    seen = asked().length;
  }
  return asked();
}
