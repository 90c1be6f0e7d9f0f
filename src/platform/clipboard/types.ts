/** Throws if the text didn't reach the clipboard. A browser refuses it from a few seconds after the tap. */
export type CopyText = (text: string) => Promise<void>;
