/**
 * Called when a drag or a long press begins, so that letting go presses nothing: neither the button on which
 * it began, nor one that has come under the finger since.
 */
export type CancelPress = () => void;
