/** Called when a drag begins, so that letting go doesn't press the button on which it began. */
export type CancelPress = () => void;
