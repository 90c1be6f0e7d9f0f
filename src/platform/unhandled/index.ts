import { crashService } from '../crashes';
import type { OnUnhandledFailure } from './types';

interface Engine {
  enablePromiseRejectionTracker?(tracker: {
    allRejections: boolean;
    onUnhandled: (id: number, reason: unknown) => void;
    onHandled: (id: number) => void;
  }): void;
}

/**
 * The phone's engine never calls `onunhandledrejection`, and allows one tracker. So ours replaces those of the crash
 * service and, in development, of React Native, and does their work too. Call this after the crash service has started.
 */
export const onUnhandledFailure: OnUnhandledFailure = (listener) => {
  let isListening = true;
  (globalThis as { HermesInternal?: Engine }).HermesInternal?.enablePromiseRejectionTracker?.({
    allRejections: true,
    onUnhandled(_id, reason) {
      if (isListening) listener(reason);
      crashService?.capture(reason);
      if (__DEV__) console.warn('Unhandled promise rejection:', reason);
    },
    onHandled() {},
  });
  return () => void (isListening = false);
};
