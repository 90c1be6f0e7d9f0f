/** Throws if the text didn't reach the clipboard. Browsers copy only within a few seconds of a tap. */
export type CopyText = (text: string) => Promise<void>;
