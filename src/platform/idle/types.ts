/** Resolves when running animations have ended, such as that of a closing sheet. Doesn't wait for spinners. */
export type WhenIdle = () => Promise<void>;
