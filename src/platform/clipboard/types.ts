/** Throws if the text didn't reach the clipboard. Some browsers copy only within a few seconds of a tap. */
export type CopyText = (text: string) => Promise<void>;
