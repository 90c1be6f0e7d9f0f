import type { CancelPress } from './types';

/** Phones do so by themselves. */
export const cancelPress: CancelPress = () => {};
