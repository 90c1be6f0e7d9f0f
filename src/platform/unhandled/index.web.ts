import type { OnUnhandledFailure } from './types';

export const onUnhandledFailure: OnUnhandledFailure = (listener) => {
  const previous = globalThis.onunhandledrejection;
  globalThis.onunhandledrejection = (event) => {
    listener(event.reason);
    previous?.call(globalThis as never, event);
  };
  return () => void (globalThis.onunhandledrejection = previous);
};
