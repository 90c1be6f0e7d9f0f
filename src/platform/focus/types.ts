/**
 * For when a screen or a modal has come or gone. If what held the focus went with it, or lies beneath it now, the focus
 * goes to the heading of what is on top, where keys and screen readers go on.
 */
export type KeepFocus = () => void;
