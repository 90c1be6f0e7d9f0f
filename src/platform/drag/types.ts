/**
 * Call it when a drag or a long press begins. Letting go then presses no button, not even one that has come under the
 * finger since.
 */
export type CancelPress = () => void;
