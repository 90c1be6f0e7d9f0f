import type { RefocusIfLost } from './types';

/** On phones this happens by itself. */
export const refocusIfLost: RefocusIfLost = () => {};
