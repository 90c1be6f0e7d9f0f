import type { KeepFocus } from './types';

/** Phones do so by themselves. */
export const keepFocus: KeepFocus = () => {};
