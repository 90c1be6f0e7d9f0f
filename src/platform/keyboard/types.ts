export type KeyboardChange =
  | {
      phase: 'shown' | 'moved';
      /** The keyboard's upper edge, from the screen's top. */
      top: number;
    }
  | { phase: 'hidden' };

/** Answers how to stop. */
export type WatchKeyboard = (listener: (change: KeyboardChange) => void) => () => void;

export interface FocusedField {
  measureInWindow(tell: (x: number, y: number, width: number, height: number) => void): void;
}

/** Takes the focus from the field in use, if there is one. Done when the field has been told. */
export type LeaveField = () => Promise<void>;
