export interface AlertButton {
  text: string;
  style?: 'cancel' | 'destructive';
}

/**
 * The system's own box, for when the app can't draw one. Answers the place of the chosen button, or null
 * when the box was dismissed. Without buttons it has one, "OK".
 */
export type ShowAlert = (title: string, message?: string, buttons?: AlertButton[]) => Promise<number | null>;

interface TextQuestion {
  title: string;
  message?: string;
  confirmText: string;
  cancelText: string;
  defaultValue?: string;
}

/** Answers the typed text, or null when the user left. */
export type PromptText = (question: TextQuestion) => Promise<string | null>;
