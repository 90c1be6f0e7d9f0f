interface AlertButton {
  text: string;
  style?: 'cancel' | 'destructive';
}

/**
 * The system's own box, for when the app can't draw one. Answers the place of the chosen button, or null
 * when the box was dismissed. Without buttons it has one, "OK". Android shows the first three alone.
 */
export type ShowAlert = (
  title: string,
  message?: string,
  buttons?: [AlertButton, ...AlertButton[]],
) => Promise<number | null>;
