/** Reports each promise that fails with nobody waiting for it, to one listener. Returns how to stop. */
export type OnUnhandledFailure = (listener: (reason: unknown) => void) => () => void;
