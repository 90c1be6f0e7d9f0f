export interface AlertButton {
  text: string;
  style?: 'cancel' | 'destructive';
}

/**
 * The system's own dialog, for when the app can't render one. Resolves with the position of the chosen button, or null
 * if the dialog was dismissed. The default button is "OK".
 */
export type ShowAlert = (title: string, message?: string, buttons?: AlertButton[]) => Promise<number | null>;

interface TextQuestion {
  title: string;
  message?: string;
  confirmText: string;
  cancelText: string;
  defaultValue?: string;
}

/** Resolves with the typed text, or null if the user cancelled. */
export type PromptText = (question: TextQuestion) => Promise<string | null>;
