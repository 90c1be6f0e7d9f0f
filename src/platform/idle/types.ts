/** Resolves when a phone is idle, or when the animations in a browser have ended, apart from spinners. */
export type WhenIdle = () => Promise<void>;
