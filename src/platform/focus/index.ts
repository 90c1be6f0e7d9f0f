import type { KeepFocus } from './types';

/** On phones this happens by itself. */
export const keepFocus: KeepFocus = () => {};
