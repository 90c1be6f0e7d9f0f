/**
 * Call after a screen or modal has opened or closed. If the focused element is gone or covered now, moves the focus to
 * the heading of what is on top, so that keys and screen readers continue there.
 */
export type RefocusIfLost = () => void;
