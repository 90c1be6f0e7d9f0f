import { setTimeout as sleep } from 'node:timers/promises';
import { act } from '@testing-library/react';
import type { Backend } from '../../local/backend.ts';

/** All requests of a screen, once it asks no more. Without the app's log, which is sent by the clock. */
export async function settledRequests({ faults }: Backend) {
  const asked = () => faults.requests({ path: /^(?!.*log-events)/ });
  let seen: number;
  do {
    seen = asked().length;
    await act(() => sleep(500));
  } while (asked().length !== seen || asked().some(({ status }) => !status));
  return asked();
}
