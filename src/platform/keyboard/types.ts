import type { HostInstance } from 'react-native';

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

/** The field in use. With `around`, only if that view contains it. */
export type GetFocusedField = (around?: HostInstance | null) => FocusedField | null;

/** Removes the focus from the focused field. Resolves after the field's blur event. */
export type LeaveField = () => Promise<void>;
