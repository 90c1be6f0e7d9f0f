/** For a long press that puts other buttons under the finger: lifting it then presses none of them. */
export type IgnoreRelease = () => void;
