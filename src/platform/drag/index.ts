import type { CancelPress } from './types';

/** On phones this happens by itself. */
export const cancelPress: CancelPress = () => {};
