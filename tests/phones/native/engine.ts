// Where the phone's JavaScript engine differs from Node.

Reflect.deleteProperty(globalThis, 'crypto');

type OnUnhandled = (id: number, reason: unknown) => void;
let onUnhandled: OnUnhandled | undefined;

Object.assign(globalThis, {
  HermesInternal: {
    enablePromiseRejectionTracker: (tracker: { onUnhandled: OnUnhandled }) => {
      onUnhandled = tracker.onUnhandled;
    },
  },
});

/** What the engine does when a promise has failed with nobody waiting for it. */
export const reportUnhandled = (reason: unknown) => onUnhandled?.(1, reason);
