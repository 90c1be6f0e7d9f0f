/** Calls the listener for each rejected promise that no code handles. There can be one listener. */
export type OnUnhandledFailure = (listener: (reason: unknown) => void) => () => void;
