export type KeyboardChange =
  | {
      phase: 'shown' | 'moved';
      /** The keyboard's upper edge, from the screen's top. */
      top: number;
    }
  | { phase: 'hidden' };

export type WatchKeyboard = (listener: (change: KeyboardChange) => void) => () => void;

export interface FocusedField {
  measureInWindow(tell: (x: number, y: number, width: number, height: number) => void): void;
}

/** Removes the focus from the focused field. Resolves after the field's blur event. */
export type LeaveField = () => Promise<void>;
